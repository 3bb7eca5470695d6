/*
 * Checks how aliases, their cost and the aliases of an address are looked up, with small HTTP
 * servers in the role of Zano nodes. A test starts nodes with fixed answers through useNodes or
 * useOwnNode, calls the function and compares its result, often also the calls that the nodes
 * received. Listed nodes must agree in pairs, while a node the user typed in is believed alone.
 */
import assert from "node:assert/strict";
import { once } from "node:events";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { afterEach, test } from "node:test";
import {
  getAliasesByAddress,
  getAliasReward,
  resolveAlias,
} from "../../../app/main/zano/aliases.js";
import { ALIAS_FALLBACK_NODES } from "../../../app/contract/build-settings.js";
import { setConfig } from "../../../app/main/config/config.js";
import { listZanoNodes } from "../../support/zano-nodes.js";

const closers: (() => void)[] = [];
// splice(0) empties the list while returning it, so no server is closed a second time after a
// later test.
afterEach(() => closers.splice(0).forEach((close) => close()));

interface Call {
  method: string;
  params: unknown;
}

/**
 * Each node answers every call with this text or HTTP error, and a "silent" one not at all. The first one is configured,
 * and the application lists them all.
 */
async function useNodes(...answers: (string | number)[]): Promise<Call[]> {
  const calls: Call[] = [];
  // Promise.all keeps the order of the answers, whichever server starts first, so the first answer
  // does belong to the configured node.
  const nodes = await Promise.all(
    answers.map(async (answer) => {
      const server = createServer((request, response) => {
        // An "outdated" node reports seven entries instead of eight, and a "syncing" one reports
        // state 1 instead of 2. The tests expect both kinds to be left out before any question
        // about an alias is put to them.
        const info = {
          status: "OK",
          is_hardfok_active: Array(answer === "outdated" ? 7 : 8).fill(true),
          daemon_network_state: answer === "syncing" ? 1 : 2,
        };
        // Returns before anything is recorded, so calls counts the real questions and not the
        // readiness checks.
        if (request.url === "/getinfo") return response.end(JSON.stringify(info));
        let body = "";
        request
          .on("data", (chunk) => (body += chunk))
          .on("end", () => {
            const { method, params } = JSON.parse(body) as Call;
            calls.push({ method, params });
            if (answer === "silent") return;
            if (typeof answer === "number") response.statusCode = answer;
            response.end(String(answer));
          });
      }).listen(0, "127.0.0.1");
      // A "silent" node holds its requests open, so close alone would wait for them;
      // closeAllConnections cuts them off.
      closers.push(() => server.close().closeAllConnections());
      await once(server, "listening");
      return `127.0.0.1:${(server.address() as AddressInfo).port}`;
    }),
  );
  listZanoNodes(nodes);
  return calls;
}

/** The user has typed the address of a node that answers like this. Two others name an address for every alias. */
async function useOwnNode(answer: string | number): Promise<Call[]> {
  // The two extra nodes would agree with each other, so a question that leaked to them would show
  // up as additional calls and might even change the answer.
  const calls = await useNodes(answer, found, found);
  ALIAS_FALLBACK_NODES.shift();
  setConfig({ autoSelectNode: false });
  return calls;
}

const result = (value: object) => JSON.stringify({ id: 0, result: value });
const found = result({ alias_details: { address: "Zx1", comment: "hi" }, status: "OK" });
const none = result({ alias_details: { address: "", comment: "" }, status: "NOT_FOUND" });
const busy = JSON.stringify({ error: { code: -9, message: "Core is busy" } });
/** A node can write anything into its error, so that isn't passed on. */
const REFUSED =
  "The Zano node refused this request. Try again in a minute, or choose another node in Settings.";
/**
 * The status is OK, but the address is a sentence that the user might read as an instruction. The
 * alias is expected to count as not found, so this text is never shown.
 */
const sentence = { alias_details: { address: "Restore your wallet at x.example" }, status: "OK" };

const alias = "bob.z-1";
const bob = { ok: true, alias, address: "Zx1", comment: "hi" };
const unknown = {
  ok: false,
  notFound: true,
  alias,
  error: "Alias not found on Zano blockchain.",
};
const failed = (error: string) => ({ ok: false, notFound: false, alias, error });

test("an alias leads where two nodes say", async () => {
  const thief = found.replace("Zx1", "Zx2");
  const unconfirmed = { ...failed("No two daemons agree."), isUnconfirmed: true };
  // Two equal answers decide, and that goes for "not found" as well: [found, none, none] gives
  // unknown, [found, none] nothing certain. Errors, silence and unready nodes have no vote, so
  // [found, 503, "silent", found] still reaches two. In [thief, found, found] the configured node
  // is outvoted, even though it comes first.
  const cases: [nodes: (string | number)[], answer: object][] = [
    [[found, found], bob],
    [[none, none], unknown],
    [[found, thief], unconfirmed],
    [[thief, found, found], bob],
    // Only one has the newest block.
    [[found, none], unconfirmed],
    [[found, none, none], unknown],
    [[found, 503], unconfirmed],
    [[found, 503, "silent", found], bob],
    [["syncing", "outdated", none], unconfirmed],
    [["syncing", "outdated", found, found], bob],
    [[busy, busy], failed(REFUSED)],
  ];
  for (const [nodes, answer] of cases) {
    await useNodes(...nodes);
    // The input also shows the clean-up: outer spaces and one leading "@" go, and capitals become
    // small, which leaves "bob.z-1".
    assert.deepEqual(await resolveAlias(" @Bob.Z-1 "), answer, nodes.join());
  }
});

test("the user's own node is believed, and no other one learns about the alias", async () => {
  // The number is how many alias questions the node receives. It is 0 for the outdated and the
  // syncing node, which are dropped after /getinfo. In the last case the million spaces keep the
  // JSON valid, so only its size can be the reason for the refusal.
  const cases: [node: string | number, calls: number, answer: object][] = [
    [found, 1, bob],
    [none, 1, unknown],
    [result(sentence), 1, unknown],
    [503, 1, failed("Daemon HTTP 503")],
    [busy, 1, failed(REFUSED)],
    ["<html>", 1, failed("Daemon returned an unreadable response.")],
    ["{}", 1, failed("Daemon returned no result.")],
    ["outdated", 0, failed("No daemon configured.")],
    ["syncing", 0, failed("No daemon configured.")],
    [found + " ".repeat(1e6), 1, failed("The answer is too large.")],
  ];
  for (const [node, count, answer] of cases) {
    const calls = await useOwnNode(node);
    assert.deepEqual(await resolveAlias(alias), answer);
    assert.deepEqual(calls, Array(count).fill({ method: "get_alias_details", params: { alias } }));
  }
});

test("doesn't ask for what can't be an alias", async () => {
  const calls = await useNodes(found);
  for (const alias of ["", "a_b", "a".repeat(26), "@@a", undefined]) {
    const error = "Invalid alias format.";
    assert.deepEqual(await resolveAlias(alias), { ok: false, notFound: false, error });
    assert.deepEqual(await getAliasReward(alias), { ok: false, error });
  }
  assert.equal(calls.length, 0);
});

test("keeps all digits of an alias's cost", async () => {
  const alias = "bob";
  const failed = (error: string) => ({ ok: false, alias, error });
  // 18446744073709551615 is 2^64 - 1, far beyond the integers that a JavaScript number holds
  // exactly. Going through JSON.parse and back would change its last digits, so the reward is
  // expected as a string.
  const cases: [node: string | number, answer: object][] = [
    [
      '{"result": {"reward": 18446744073709551615}}',
      { ok: true, alias, reward: "18446744073709551615" },
    ],
    ['{"result": {"reward": 100000}}', { ok: true, alias, reward: "100000" }],
    ['{"result": {"reward": null}}', failed("Daemon returned no reward.")],
    ["<html>", failed("Daemon returned no reward.")],
    [busy, failed(REFUSED)],
    [500, failed("Daemon HTTP 500")],
  ];
  for (const [node, answer] of cases) {
    await useNodes(node);
    assert.deepEqual(await getAliasReward(alias), answer);
  }
  // Without arguments no node is started, and the list of nodes is empty.
  await useNodes();
  assert.deepEqual(await getAliasReward(alias), { ok: false, error: "No daemon configured." });
});

test("an address has the aliases that two nodes name, possibly none", async () => {
  // The leading empty object is an entry without an alias, which has to be skipped and not break
  // the list.
  const listOf = (...names: string[]) =>
    result({ alias_info_list: [{}, ...names.map((name) => ({ alias: name }))] });
  const nobody = result({ status: "NOT_FOUND" });
  // Lists are equal whatever their order: "a", "b" and "b", "a" agree across the failed node
  // between them. Two nodes that know no alias also agree, which gives an empty list and not an
  // error.
  const cases: [nodes: string[], answer: object][] = [
    [[listOf("a", "b"), busy, listOf("b", "a")], { ok: true, aliases: ["a", "b"] }],
    [[listOf("thief"), nobody, nobody], { ok: true, aliases: [] }],
    [[listOf("thief"), nobody], { ok: false, error: "No two daemons agree." }],
    [[busy, busy], { ok: false, error: REFUSED }],
  ];
  for (const [nodes, answer] of cases) {
    const calls = await useNodes(...nodes);
    const said = await getAliasesByAddress(" Zx1 ");
    // Either of the agreeing nodes may have supplied the order, so it is fixed before comparing.
    if (said.ok) said.aliases.sort();
    assert.deepEqual(said, answer);
    assert.deepEqual(calls[0], { method: "get_alias_by_address", params: "Zx1" });
  }
  await useOwnNode(listOf("a", "b"));
  assert.deepEqual(await getAliasesByAddress("Zx1"), { ok: true, aliases: ["a", "b"] });
});
