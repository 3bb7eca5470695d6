import assert from "node:assert/strict";
import { beforeEach, test } from "node:test";
import { QUSD_ASSET_ID, ZANO_ASSET_ID } from "../../../../app/bridge/zano-assets.js";
import {
  findUnknownSends,
  findWaitingSends,
  rememberUnknownSend,
} from "../../../../app/renderer/lib/send/send-attempts.js";
import { settleLostPayments } from "../../../../app/renderer/zano/history/lost-payments.js";
import type { Transfer } from "../../../../app/renderer/zano/history/transfer.js";
import {
  getSentRecipient,
  recordSentRecipient,
} from "../../../../app/renderer/zano/history/tx-recipients.js";
import { getTxNote } from "../../../../app/renderer/zano/notes/own-notes.js";
import { state } from "../../../../app/renderer/zano/state.js";
import { SWAP_RECIPIENT } from "../../../../app/renderer/zano/swap/swap-attempt.js";
import { formatAddress } from "../../../../peers/zano-address.js";
import { startWithKeptItems } from "../../../support/kept-items.js";

const friend = formatAddress(Buffer.alloc(64, 2));
const exchange = formatAddress(Buffer.alloc(64, 2), "0123456789abcdef");
const payment = { wallet: "/w/a.zan", recipient: exchange, assetId: QUSD_ASSET_ID };
const attempt = { ...payment, amount: "7 qUSD", alias: "@exchange", note: "rent" };

const transfer = (tx_hash: string, more: Transfer = {}): Transfer => ({
  tx_hash,
  timestamp: Math.floor(Date.now() / 1000),
  subtransfers: [
    { asset_id: QUSD_ASSET_ID, amount: 70_000, is_income: false },
    { asset_id: ZANO_ASSET_ID, amount: 10 ** 10, is_income: false },
  ],
  ...more,
});

beforeEach(async () => {
  await startWithKeptItems();
  state.currentWalletFile = payment.wallet;
});

test("a lost payment gets its recipient and its note back, and is settled by a block", async () => {
  await rememberUnknownSend(attempt);
  await settleLostPayments({ transfers: [transfer("a1", { remote_addresses: [friend] })] });
  const { address, alias } = getSentRecipient("a1")!;
  assert.deepEqual([address, alias, getTxNote("a1")], [exchange, "exchange", "rent"]);
  assert.deepEqual([findUnknownSends(payment), findWaitingSends(payment)], [[], ["7 qUSD"]]);

  // The next one of the same amount is another payment.
  await rememberUnknownSend({ ...attempt, note: "food" });
  await settleLostPayments({ transfers: [transfer("b2"), transfer("a1", { height: 5 })] });
  assert.deepEqual([getTxNote("a1"), getTxNote("b2")], ["rent", "food"]);
  assert.deepEqual([findUnknownSends(payment), findWaitingSends(payment)], [[], ["7 qUSD"]]);
  await settleLostPayments({ transfers: [transfer("b2", { height: 6 })] });
  assert.deepEqual(findWaitingSends(payment), []);
});

test("a payment that may be another one is given no recipient", async () => {
  const toFriend = { ...attempt, recipient: friend };
  const anHourAgo = Math.floor(Date.now() / 1000) - 3600;
  const cases: [reason: string, attempts: (typeof attempt)[], transfers: Transfer[]][] = [
    ["another recipient", [toFriend], [transfer("a1", { remote_addresses: ["ZxOther"] })]],
    ["an earlier payment", [attempt], [transfer("a1", { timestamp: anHourAgo })]],
    ["a payment with an answer", [attempt], [transfer("known")]],
    ["a failed payment", [attempt], [transfer("a1", { is_failed: true })]],
    ["another amount", [{ ...attempt, amount: "8 qUSD" }], [transfer("a1")]],
    ["another wallet", [{ ...attempt, wallet: "/w/b.zan" }], [transfer("a1")]],
    ["a swap", [{ ...attempt, recipient: SWAP_RECIPIENT }], [transfer("a1")]],
    ["two transfers", [attempt], [transfer("a1"), transfer("b2")]],
    ["two lost payments", [attempt, toFriend], [transfer("a1")]],
  ];
  for (const [reason, attempts, transfers] of cases) {
    await startWithKeptItems();
    await recordSentRecipient("known", { address: friend }, Date.now());
    for (const lost of attempts) await rememberUnknownSend(lost);
    await settleLostPayments({ transfers });
    assert.equal(getSentRecipient("a1"), undefined, reason);
    for (const lost of attempts) assert.deepEqual(findUnknownSends(lost), [lost.amount], reason);
  }
});
