/*
 * Tests how the wallet's base address is found, shared between callers, retried and dropped when
 * the wallet or session changes. A fake zano object reports the program's status and hands out
 * queued answers, while calls counts RPC requests and announced collects dispatched events.
 * beforeEach resets the shared state but not answers, so each test must set its own.
 */
import assert from "node:assert/strict";
import { beforeEach, test } from "node:test";
import { setSessionPassword, state } from "../../../../app/renderer/zano/state.js";
import { showBaseAddress } from "../../../../app/renderer/zano/wallet/address.js";

let program = {};
/** The wallet program's next answers. */
let answers: unknown[] = [];
let calls = 0;
const announced: unknown[] = [];

Object.assign(globalThis, {
  zano: {
    // A leading "stopped" is used up by one status report. Fields in program are spread last and
    // override the status.
    simplewalletState: async () => ({
      status: answers[0] === "stopped" ? answers.shift() : "running",
      ...program,
    }),
    async walletRpc() {
      calls += 1;
      // Answers are taken in turn, but the last one stays and repeats.
      const [answer] = answers.length > 1 ? answers.splice(0, 1) : answers;
      // Answering a turn later leaves time for other callers to join, or for the wallet to change,
      // while a request is under way.
      await new Promise(setImmediate);
      return answer;
    },
  },
  dispatchEvent: ({ detail }: CustomEvent) => announced.push(detail),
});

const address = (text: string) => ({ ok: true, data: { result: { address: text } } });

beforeEach(() => {
  Object.assign(state, { walletAddress: "", currentWalletFile: "/w/a.zan" });
  setSessionPassword("secret");
  announced.length = calls = 0;
  program = {};
});

test("simultaneous callers share one request", async () => {
  answers = [address("ZxA")];
  const found = await Promise.all([showBaseAddress(), showBaseAddress(), showBaseAddress()]);
  assert.deepEqual([found, calls, announced], [["ZxA", "ZxA", "ZxA"], 1, [{ address: "ZxA" }]]);
  await showBaseAddress();
  assert.equal(calls, 1);
});

test("takes the address from the program's report while it only scans, but only for its own wallet", async () => {
  answers = [address("ZxA")];
  // The report names another wallet's file, so its address is ignored until that wallet is the
  // current one.
  program = { status: "starting", walletFile: "/w/b.zan", walletAddress: "ZxB" };
  await assert.rejects(showBaseAddress({ retries: 0 }), /not running/);
  state.currentWalletFile = "/w/b.zan";
  assert.equal(await showBaseAddress(), "ZxB");
  assert.equal(calls, 0);
});

test("retries while the wallet program isn't ready, and throws any other error", async () => {
  // The stopped status costs no RPC call; the empty result and the address cost one each, so calls
  // is 2.
  answers = ["stopped", { ok: true, data: { result: {} } }, address("ZxA")];
  assert.equal(await showBaseAddress({ delayMs: 0 }), "ZxA");
  assert.equal(calls, 2);

  state.walletAddress = "";
  // The text after the first line mentions a backend that isn't running, but the error itself is
  // final and must not be retried.
  const error = "no such method\n\nsimplewallet status: running\n\nThe backend is not running";
  answers = [{ ok: false, error }, address("ZxA")];
  await assert.rejects(showBaseAddress({ delayMs: 0 }), /no such method/);
  answers = [{ ok: true, data: {} }];
  await assert.rejects(showBaseAddress({ delayMs: 0, retries: 2 }), /returned no address/);
  // Two calls so far, one for the final error, and three for a first try with two retries.
  assert.equal(calls, 6);
});

const changes = {
  "another wallet": () => (state.currentWalletFile = "/w/b.zan"),
  "another session": () => setSessionPassword("another"),
};
for (const [what, change] of Object.entries(changes)) {
  test(`${what} never gets the address that was requested before`, async () => {
    answers = [address("ZxA"), address("ZxB")];
    const before = showBaseAddress();
    // The rejection is awaited from the start, so it can't surface as unhandled while the newer
    // request runs.
    const dropped = assert.rejects(before, /locked or changed/);
    // After this turn the first request has taken ZxA but not yet delivered it, so the change
    // falls in between.
    await new Promise(setImmediate);
    change();
    assert.equal(await showBaseAddress(), "ZxB");
    await dropped;
    assert.equal(state.walletAddress, "ZxB");
    assert.deepEqual(announced, [{ address: "ZxB" }]);
  });
}
