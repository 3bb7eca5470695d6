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

const closers: (() => void)[] = [];
afterEach(() => closers.splice(0).forEach((close) => close()));

interface Call {
  method: string;
  params: unknown;
}

/** Each node answers every call with this text or HTTP error. The first one is the configured node. */
async function useNodes(...answers: (string | number)[]): Promise<Call[]> {
  const calls: Call[] = [];
  const nodes = await Promise.all(
    answers.map(async (answer) => {
      const server = createServer((request, response) => {
        const hardForks = answer === "outdated" ? 7 : 8;
        const info = { status: "OK", is_hardfok_active: Array(hardForks).fill(true) };
        if (request.url === "/getinfo") return response.end(JSON.stringify(info));
        let body = "";
        request
          .on("data", (chunk) => (body += chunk))
          .on("end", () => {
            const { method, params } = JSON.parse(body) as Call;
            calls.push({ method, params });
            if (typeof answer === "number") response.statusCode = answer;
            response.end(String(answer));
          });
      }).listen(0, "127.0.0.1");
      closers.push(() => server.close().closeAllConnections());
      await once(server, "listening");
      return `127.0.0.1:${(server.address() as AddressInfo).port}`;
    }),
  );
  setConfig({ daemonAddress: ` ${nodes[0] ?? ""} ` });
  ALIAS_FALLBACK_NODES.splice(0, Infinity, ...nodes);
  return calls;
}

const result = (value: object) => JSON.stringify({ id: 0, result: value });
const found = result({ alias_details: { address: "Zx1", comment: "hi" }, status: "OK" });
const none = result({ alias_details: { address: "", comment: "" }, status: "NOT_FOUND" });
const busy = JSON.stringify({ error: { code: -9, message: "Core is busy" } });

test("looks an alias up at one node after another until one knows it", async () => {
  const alias = "bob.z-1";
  const bob = { ok: true, alias, address: "Zx1", comment: "hi" };
  const unknown = {
    ok: false,
    notFound: true,
    alias,
    error: "Alias not found on Zano blockchain.",
  };
  const failed = (error: string) => ({ ok: false, notFound: false, alias, error });
  const cases: [nodes: (string | number)[], calls: number, answer: object][] = [
    [[found, none], 1, bob],
    [[none, found], 1, unknown],
    [[busy, found], 2, bob],
    [["outdated", none], 1, unknown],
    [["<html>", 503], 2, failed("Daemon HTTP 503")],
    [[busy], 1, failed("Core is busy")],
    [["<html>"], 1, failed("Daemon returned an unreadable response.")],
    [["{}"], 1, failed("Daemon returned no result.")],
    [["outdated"], 0, failed("No daemon configured.")],
    [[found + " ".repeat(1e6)], 1, failed("The answer is too large.")],
  ];
  for (const [nodes, count, answer] of cases) {
    const calls = await useNodes(...nodes);
    assert.deepEqual(await resolveAlias(" @Bob.Z-1 "), answer);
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
  const cases: [node: string | number, answer: object][] = [
    [
      '{"result": {"reward": 18446744073709551615}}',
      { ok: true, alias, reward: "18446744073709551615" },
    ],
    ['{"result": {"reward": 100000}}', { ok: true, alias, reward: "100000" }],
    ['{"result": {"reward": null}}', failed("Daemon returned no reward.")],
    ["<html>", failed("Daemon returned no reward.")],
    [busy, failed("Core is busy")],
    [500, failed("Daemon HTTP 500")],
  ];
  for (const [node, answer] of cases) {
    await useNodes(node);
    assert.deepEqual(await getAliasReward(alias), answer);
  }
  await useNodes();
  assert.deepEqual(await getAliasReward(alias), { ok: false, error: "No daemon configured." });
});

test("an address can have any number of aliases", async () => {
  const list = [{ alias: "a" }, {}, { alias: "b" }];
  const calls = await useNodes(busy, result({ alias_info_list: list }));
  assert.deepEqual(await getAliasesByAddress(" Zx1 "), { ok: true, aliases: ["a", "b"] });
  assert.deepEqual(calls[1], { method: "get_alias_by_address", params: "Zx1" });
  await useNodes(result({ status: "NOT_FOUND" }));
  assert.deepEqual(await getAliasesByAddress("Zx1"), { ok: true, aliases: [] });
  await useNodes(busy);
  assert.deepEqual(await getAliasesByAddress("Zx1"), { ok: false, error: "Core is busy" });
});
