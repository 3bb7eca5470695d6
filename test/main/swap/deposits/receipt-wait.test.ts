/*
 * Tests how the wait for a deposit's receipt ends, with a fake fetch in place of Ethereum nodes.
 * Each endpoint has a fixed receipt, a function that yields one per call, or "away" for a network
 * error. The result is reduced to "mined" or the error's code.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import { RpcManager } from "../../../../app/main/ethereum-rpc/manager.js";
import {
  type ReceiptWait,
  waitForReceipt,
} from "../../../../app/main/swap/deposits/receipt-wait.js";

const failed = { status: "0x0", blockNumber: "0x10", blockHash: "0xAA" };
const mined = { ...failed, status: "0x1" };

/** How the wait ends when the bridge's node and the wallet's own endpoints have these receipts. */
async function outcome(
  receipts: Record<string, unknown>,
  options: Partial<ReceiptWait> = {},
): Promise<string> {
  const manager = new RpcManager({
    endpoints: Object.keys(receipts),
    fetchImpl: async (url) => {
      const receipt = receipts[url as string];
      if (receipt === "away") throw new TypeError("fetch failed");
      // The same result answers whatever RPC method is called, and a function is called anew each
      // time, so its answer can change between polls.
      const result = typeof receipt === "function" ? (receipt as () => unknown)() : receipt;
      return Response.json({ result });
    },
  });
  const transaction = { account: "0x02", hash: "0x01", nonce: 0 };
  // With a timeout of zero the wait gives up at once unless something has been decided, and
  // `options` come last so that a case can override any default.
  const wait = { manager, transaction, signer: {}, pollMs: 1, receiptTimeoutMs: 0, ...options };
  return waitForReceipt(wait).then(
    () => "mined",
    (error: { code: string }) => error.code,
  );
}

test("a deposit counts as failed only when every host that has it says so, and two have it", async () => {
  // The bridge's node always reports the failure here; a row lists what the other endpoints say.
  // An absent host doesn't count against the failure, but a different block hash, a success or an
  // unreadable status does. Hashes are compared without regard to case, so 0xAA equals 0xaa.
  const cases: [own: unknown[], expected: string][] = [
    [[failed, "away", null], "TX_REVERTED"],
    [[{ ...failed, blockHash: "0xaa" }], "TX_REVERTED"],
    [[], "TX_UNCONFIRMED"],
    [[null, "away"], "TX_UNCONFIRMED"],
    [[failed, mined], "TX_UNCONFIRMED"],
    [[{ ...failed, blockHash: "0xbb" }], "TX_UNCONFIRMED"],
    [[{ ...failed, status: "?" }], "TX_UNCONFIRMED"],
  ];
  for (const [own, expected] of cases) {
    const receipts: Record<string, unknown> = { "http://node": failed };
    for (const [at, receipt] of own.entries()) receipts[`http://own-${at}`] = receipt;
    assert.equal(await outcome(receipts), expected, JSON.stringify(own));
  }
  // Two subdomains of one domain count as a single host, so they can't confirm each other.
  const sameHost = { "https://a.node.example": failed, "https://b.node.example/v2": failed };
  assert.equal(await outcome(sameHost), "TX_UNCONFIRMED");
});

test("the wallet's own endpoints may learn of a failed deposit a moment later", async () => {
  // The second endpoint has nothing at first and the failed receipt on the next call, so one
  // missing answer must not settle the outcome.
  const answers = [null, failed];
  const receipts = { "http://node": failed, "http://own": () => answers.shift() };
  assert.equal(await outcome(receipts), "TX_REVERTED");
});

test("the wait ends as soon as no receipt can come", async () => {
  const unsent = { givenUp: () => ({ status: "unsent" }) as const };
  // A receipt outranks what the signer says, as the second row shows. One without a status counts
  // as mined if it has a block number, while one whose block number is null is still pending and
  // runs into the timeout.
  const cases: [unknown, Partial<ReceiptWait>, string][] = [
    [{ blockNumber: "0x10" }, {}, "mined"],
    [mined, { signer: unsent }, "mined"],
    [null, { signer: unsent }, "TX_NOT_SENT"],
    [null, { signer: { givenUp: () => ({ status: "stopped" }) } }, "TX_UNCONFIRMED"],
    [null, { signer: { givenUp: () => ({ status: "replaced", by: "stopped" }) } }, "TX_REPLACED"],
    // The other transaction may be the same deposit with a higher fee.
    [null, { signer: { givenUp: () => ({ status: "replaced", by: "other" }) } }, "TX_UNCONFIRMED"],
    [{ ...mined, blockNumber: null }, {}, "TX_TIMEOUT"],
  ];
  for (const [receipt, options, expected] of cases)
    assert.equal(await outcome({ "http://node": receipt }, options), expected);
});
