import assert from "node:assert/strict";
import { test } from "node:test";
import {
  createReceiptWait,
  type ReceiptWaitOptions,
} from "../../../../app/main/swap/deposits/receipt-wait.js";

const HASH = `0x${"ab".repeat(32)}`;
const failed = { status: "0x0", blockNumber: "0x10", blockHash: "0xAA" };
const mined = { ...failed, status: "0x1" };

/** How the wait ends when the read node returns `receipt`, and the wallet's own endpoints return `own`. */
async function outcome(
  receipt: unknown,
  own: unknown[],
  options: ReceiptWaitOptions,
  nodeUrl = "http://node",
) {
  const ownEndpoints = {
    endpoints: own.map((_, index) => `http://own-${index}/v2`),
    request: () => Promise.reject(new Error("unused")),
    requestTo: async (url: string) => {
      const answer = own[ownEndpoints.endpoints.indexOf(url)];
      if (answer instanceof Error) throw answer;
      return typeof answer === "function" ? (answer as () => unknown)() : answer;
    },
  };
  const node = { getUrl: () => nodeUrl, ethRpc: async () => receipt };
  const wait = createReceiptWait(node, () => ownEndpoints);
  const limits = { timeoutMs: 0, intervalMs: 1 };
  return wait(HASH, { ...limits, ...options }).then(
    () => "mined",
    (error: { code: string }) => error.code,
  );
}

test("a deposit counts as failed only when the wallet's own endpoints say so, too", async () => {
  const away = new Error("away");
  const cases: [unknown[], string][] = [
    [[failed, away, null], "TX_REVERTED"],
    [[{ ...failed, blockHash: "0xaa", status: 0 }], "TX_REVERTED"],
    [[], "TX_UNCONFIRMED"],
    [[null, away], "TX_UNCONFIRMED"],
    [[failed, mined], "TX_UNCONFIRMED"],
    [[{ ...failed, blockNumber: "0x11" }], "TX_UNCONFIRMED"],
    [[{ ...failed, blockHash: "0xbb" }], "TX_UNCONFIRMED"],
    [[{ ...failed, status: "?" }], "TX_UNCONFIRMED"],
  ];
  for (const [own, expected] of cases)
    assert.equal(await outcome(failed, own, { what: "deposit" }), expected, JSON.stringify(own));
  assert.equal(await outcome(failed, [], { what: "approval" }), "TX_REVERTED");
  const sameHost = await outcome(failed, [failed], { what: "deposit" }, "http://own-0");
  assert.equal(sameHost, "TX_UNCONFIRMED");
});

test("the wallet's own endpoints may learn of a failed deposit a moment later", async () => {
  const answers = [null, failed];
  const late = () => answers.shift();
  assert.equal(await outcome(failed, [late], { what: "deposit" }), "TX_REVERTED");
});

test("the wait ends as soon as no receipt can come", async () => {
  const cases: [unknown, ReceiptWaitOptions, string][] = [
    [{ blockNumber: "0x10" }, {}, "mined"],
    [mined, { shouldAbort: () => true }, "CANCELLED"],
    [mined, { givenUp: () => ({ status: "unsent" }) }, "mined"],
    [null, { givenUp: () => ({ status: "unsent" }) }, "TX_NOT_SENT"],
    [null, { givenUp: () => ({ status: "stopped" }) }, "TX_UNCONFIRMED"],
    [null, { givenUp: () => ({ status: "replaced", by: "other" }) }, "TX_REPLACED"],
    [{ ...mined, blockNumber: null }, {}, "TX_TIMEOUT"],
  ];
  for (const [receipt, options, expected] of cases)
    assert.equal(await outcome(receipt, [], options), expected);
});
