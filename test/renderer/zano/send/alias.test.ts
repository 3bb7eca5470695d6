import assert from "node:assert/strict";
import path from "node:path";
import { before, test } from "node:test";
import type { Page } from "puppeteer-core";
import { loadModule, openPage } from "../../../support/renderer.js";
import type * as fixture from "../fixture/alias.js";

declare const alias: typeof fixture;
declare global {
  /** The node's answers, by the name or address asked for. */
  var answers: Record<string, unknown>;
}

const address = `Zx${"B".repeat(95)}`;
const integrated = `iZ${"C".repeat(106)}`;
const found = (name: string) => ({ ok: true, alias: name, address, comment: "" });
let page: Page;

before(async () => {
  page = await openPage("start/get-started.html");
  await page.evaluate(() => {
    document.body.innerHTML = `<span id="sendAliasStatus" hidden></span>`;
    // Cuts the wait for a pause in typing to a single turn of the event loop.
    const { setTimeout } = globalThis;
    Object.assign(globalThis, { setTimeout: (run: () => void) => setTimeout(run) });
    const answer = async (text: string) => {
      requests.push([text]);
      if (!(text in answers)) throw new Error("No node answers");
      return answers[text];
    };
    Object.assign(globalThis, { zano: { resolveAlias: answer, getAliasByAddress: answer } });
  });
  await loadModule(page, path.resolve("test/renderer/zano/fixture/alias.ts"), "alias");
});

/** Types the texts in one go. Returns the form's state right then, and after the node has answered. */
function type(texts: string[], answers: Record<string, unknown> = {}, leave = false) {
  return page.evaluate(
    async (typed, nodeAnswers, isLeft) => {
      Object.assign(globalThis, { answers: nodeAnswers, requests: [] });
      const read = () => {
        const chip = document.getElementById("sendAliasStatus")!;
        const shown = chip.hidden ? "" : `${chip.dataset.state}: ${chip.textContent}`;
        return [shown, alias.state.resolvedAlias?.alias ?? ""];
      };
      for (const text of typed) alias.resolveAliasDebounced(text);
      const atOnce = read();
      if (isLeft) alias.walletLeft();
      await new Promise((resolve) => setTimeout(() => setTimeout(resolve)));
      return { atOnce, later: read(), asked: requests.flat() };
    },
    texts,
    answers,
    leave,
  );
}

test("looks up an alias once typing pauses, and again each time it is typed", async () => {
  assert.deepEqual(await type(["@m", "@mar", " @Marta "], { marta: found("marta") }), {
    atOnce: ["resolving: Resolving…", ""],
    later: ["resolved: → ZxBB...BBBB", "marta"],
    asked: ["marta"],
  });
  const moved = { ...found("marta"), address: address.replace(/B/g, "D") };
  const { atOnce, later } = await type(["@marta"], { marta: moved });
  assert.deepEqual([atOnce[1], later], ["", ["resolved: → ZxDD...DDDD", "marta"]]);
});

test("only a node's answer makes an alias unregistered", async () => {
  const cases = [
    [{ ok: false, notFound: true, error: "" }, "not-found: Alias not found"],
    [{ ok: false, notFound: false, error: "" }, "error: Lookup failed"],
    [{ ok: false, notFound: false, isUnconfirmed: true }, "unconfirmed: Not confirmed"],
  ] as const;
  for (const [answer, expected] of cases) {
    assert.deepEqual((await type(["@nobody"], { nobody: answer })).later, [expected, ""]);
  }
  assert.deepEqual((await type(["@nobody"])).later, ["error: Lookup failed", ""]);
});

test("never looks up what can't be an alias", async () => {
  const cases = {
    "": "",
    marta: "",
    "@": "idle: Type a name",
    "@mar!ta": "invalid: Invalid alias",
    "@ marta": "invalid: Invalid alias",
    [`@${"a".repeat(26)}`]: "invalid: Invalid alias",
  };
  for (const [text, expected] of Object.entries(cases)) {
    const { later, asked } = await type([text]);
    assert.deepEqual([...later, ...asked], [expected, ""], text);
  }
});

test("finds an address's alias, and asks again only if no node answered", async () => {
  assert.deepEqual((await type([integrated])).later, ["", ""]);
  const aliases = { [integrated]: { ok: true, aliases: ["no alias!", "marta"] } };
  assert.deepEqual((await type([integrated], aliases)).later, ["resolved: @marta", "marta"]);
  await type([address], { [address]: { ok: true, aliases: [] } });
  assert.deepEqual(await type([address]), {
    atOnce: ["", ""],
    later: ["", ""],
    asked: [],
  });
});

test("drops an answer for the previous wallet", async () => {
  const { later } = await type(["@late"], { late: found("late") }, true);
  assert.deepEqual(later, ["resolving: Resolving…", ""]);
});
