/*
 * Checks how a payment whose sending got no answer is matched later with a transfer in the
 * wallet's history. Each test stores attempts with rememberUnknownSend, hands a made-up history to
 * settle, then reads back the recipient, the note and the two kinds of warning. The history
 * variable links settle with the walletRpc stub: settle passes on the newest ten transfers, and
 * the stub serves the whole list in slices. An attempt is expected to go from unknown to waiting
 * when its transfer turns up, and to stop waiting when that transfer has a block height.
 */
import assert from "node:assert/strict";
import { beforeEach, test } from "node:test";
import { QUSD_ASSET_ID, ZANO_ASSET_ID } from "../../../../app/contract/zano-assets.js";
import {
  listUnknownSends,
  payRecorded,
  rememberUnknownSend,
} from "../../../../app/renderer/lib/send/send-attempts.js";
import { noteProgramState } from "../../../../app/renderer/zano/backend/program-state.js";
import { settleLostPayments } from "../../../../app/renderer/zano/history/lost-payments.js";
import type { Transfer } from "../../../../app/renderer/zano/history/transfer.js";
import {
  getSentRecipient,
  recordSentRecipient,
} from "../../../../app/renderer/zano/history/tx-recipients.js";
import { getTxNote } from "../../../../app/renderer/zano/notes/own-notes.js";
import { setSessionPassword, state } from "../../../../app/renderer/zano/state.js";
import { SWAP_RECIPIENT } from "../../../../app/renderer/zano/swap/swap-attempt.js";
import { formatAddress } from "../../../../peers/zano-address.js";
import { startWithKeptItems } from "../../../support/kept-items.js";
import { warnedAsUnknown, warnedAsWaiting } from "../../../support/send-warning.js";

const friend = formatAddress(Buffer.alloc(64, 2));
/**
 * The same 64 bytes as friend, plus a payment ID. A transfer that lists friend as its remote
 * address therefore has to fit an attempt to pay this address.
 */
const exchange = formatAddress(Buffer.alloc(64, 2), "0123456789abcdef");
const payment = { wallet: "/w/a.zan", recipient: exchange, assetId: QUSD_ASSET_ID };
const attempt = { ...payment, amount: "7 qUSD", alias: "@exchange", note: "rent" };

/**
 * With four decimals for qUSD and twelve for ZANO, the legs are 70,000 / 10^4 = 7 qUSD, the amount
 * of the attempt, and 0.01 ZANO for the fee. Without a height in the second argument, the transfer
 * isn't in a block yet.
 */
const transfer = (tx_hash: string, more: Transfer = {}): Transfer => ({
  tx_hash,
  timestamp: Math.floor(Date.now() / 1000),
  subtransfers: [
    { asset_id: QUSD_ASSET_ID, amount: 70_000, is_income: false },
    { asset_id: ZANO_ASSET_ID, amount: 10 ** 10, is_income: false },
  ],
  ...more,
});

/** All of the wallet's transfers, the newest first. */
let history: Transfer[] = [];

/** Settles lost payments from the history's first page. */
const settle = (transfers: Transfer[]) => {
  history = transfers;
  // A payment beyond the tenth entry can be found only by asking walletRpc for more.
  return settleLostPayments({ transfers: transfers.slice(0, 10) });
};

/**
 * Besides running before each test, this resets everything between the cases of the last test, so
 * that no attempt or recipient carries over.
 */
async function startPage(): Promise<void> {
  await startWithKeptItems();
  Object.assign(zano, {
    simplewalletState: async () => ({ status: "running" }),
    async walletRpc({ params }: { params: { offset: number; count: number } }) {
      const { offset, count } = params;
      const transfers = history.slice(offset, offset + count);
      const result = { transfers, total_transfers: history.length };
      return { ok: true, data: { result } };
    },
  });
  // Has to be the wallet of the attempts, because transfers of one wallet don't settle a lost
  // payment of another.
  state.currentWalletFile = payment.wallet;
  setSessionPassword("right one");
}

beforeEach(startPage);

test("a lost payment gets its recipient and note back, and is settled once it is in a block", async () => {
  await rememberUnknownSend(attempt);
  await settle([transfer("a1", { remote_addresses: [friend] })]);
  const { address, alias } = getSentRecipient("a1")!;
  assert.deepEqual([address, alias, getTxNote("a1")], [exchange, "exchange", "rent"]);
  assert.deepEqual([warnedAsUnknown(payment), warnedAsWaiting(payment)], [[], ["7 qUSD"]]);

  // The next transfer of the same amount is a different payment.
  await rememberUnknownSend({ ...attempt, note: "food" });
  // Both transfers are for 7 qUSD, but a1 already has its recipient and can't take the second
  // attempt as well, which leaves b2 for "food".
  await settle([transfer("b2"), transfer("a1", { height: 5 })]);
  assert.deepEqual([getTxNote("a1"), getTxNote("b2")], ["rent", "food"]);
  assert.deepEqual([warnedAsUnknown(payment), warnedAsWaiting(payment)], [[], ["7 qUSD"]]);
  await settle([transfer("b2", { height: 6 }), transfer("a1", { height: 5 })]);
  assert.deepEqual(warnedAsWaiting(payment), []);
});

test("finds a payment whose amount an earlier version saved without separators", async () => {
  await rememberUnknownSend({ ...attempt, amount: "7000 qUSD" });
  // 70,000,000 / 10^4 = 7,000 qUSD, so the saved text has to be compared by its value and not by
  // its spelling.
  const leg = { asset_id: QUSD_ASSET_ID, amount: 70_000_000, is_income: false };
  await settle([transfer("a1", { subtransfers: [leg], height: 5 })]);
  assert.equal(getSentRecipient("a1")?.address, exchange);
  assert.deepEqual(warnedAsUnknown(payment), []);
});

test("finds a payment behind all the later ones", async () => {
  const received = { subtransfers: [{ asset_id: QUSD_ASSET_ID, amount: 1, is_income: true }] };
  const later = Array.from({ length: 150 }, (_, index) =>
    transfer(`later-${index}`, { height: 9, ...received }),
  );
  await rememberUnknownSend(attempt);
  await settle([transfer("a1")]);
  // The 150 later transfers push a1 to position 151, far outside the page that settle passes on.
  // Its new height is what ends the waiting.
  await settle([...later, transfer("a1", { height: 8 })]);
  assert.deepEqual([getTxNote("a1"), warnedAsWaiting(payment)], ["rent", []]);

  // As after a restart.
  await rememberUnknownSend({ ...attempt, note: "food" });
  setSessionPassword("right one");
  // Both 7 qUSD payments are now past the first page. The recipient kept for a1 has to survive the
  // new session, or "food" could land on the wrong transfer.
  await settle([...later, transfer("b2", { height: 8 }), transfer("a1", { height: 8 })]);
  assert.deepEqual([getTxNote("b2"), warnedAsUnknown(payment)], ["food", []]);
});

test("tells equal payments to one recipient apart by their order", async (t) => {
  t.mock.timers.enable({ apis: ["Date"], now: Date.now() });
  const transfers: Transfer[] = [];
  for (const note of ["May", "June", "July"]) {
    await rememberUnknownSend({ ...attempt, note });
    // The note doubles as the transaction hash, so the assertions can tell which attempt was given
    // to which transfer. The newest goes to the front, as in the wallet's history.
    transfers.unshift(transfer(note));
    t.mock.timers.setTime(Date.now() + 60_000);
  }
  // The first payment never went out.
  await settle(transfers.slice(0, 2));
  assert.deepEqual([getTxNote("June"), getTxNote("July")], ["June", "July"]);
  assert.deepEqual(warnedAsUnknown(payment), ["7 qUSD"]);
});

test("a payment that was repeated before it was found still gets its note", async () => {
  await rememberUnknownSend(attempt);
  // The empty callback stands for a send that succeeds. Repeating the payment takes away the
  // warning about the first attempt, but that attempt must stay stored to give a1 its note.
  await payRecorded({ ...attempt, note: "again" }, async () => {});
  await recordSentRecipient("b2", { address: exchange }, Date.now());
  assert.deepEqual(warnedAsUnknown(payment), []);
  await settle([transfer("b2"), transfer("a1")]);
  assert.equal(getTxNote("a1"), "rent");
  // Nothing waits here although a1 has no height, since the user has already repeated the payment.
  assert.deepEqual(warnedAsWaiting(payment), []);
});

test("a lost payment most likely wasn't sent if a connected wallet doesn't list it after half an hour", async (t) => {
  t.mock.timers.enable({ apis: ["Date"], now: Date.now() });
  // The stub reads this variable at each call, so assigning a new object below changes what the
  // node answers.
  let node: object = { ok: false };
  Object.assign(zano, { daemonGetinfo: async () => node });
  noteProgramState({ status: "running", walletHeight: 90 });
  await rememberUnknownSend(attempt);
  t.mock.timers.tick(31 * 60_000);
  const isUnsent = () => listUnknownSends(payment.wallet)[0]?.isLikelyUnsent ?? false;
  await settle([]);
  // The half hour is over, but without an answer from the node an empty history proves nothing.
  assert.equal(isUnsent(), false);
  // One more than the wallet's height of 90 still counts as caught up, so now the absence of the
  // transfer means something.
  node = { ok: true, height: 91 };
  await settle([]);
  assert.equal(isUnsent(), true);
});

test("gives no recipient to a transfer that may be a different payment", async () => {
  const toFriend = { ...attempt, recipient: friend };
  const inSeconds = (seconds: number) => ({ timestamp: Math.floor(Date.now() / 1000) + seconds });
  // In each case a1 must stay without a recipient and the attempts must stay unknown. The last two
  // are ambiguous rather than wrong: one attempt fits two transfers, or two attempts with
  // different recipients fit one transfer that names no address. The time limits differ, too: 16
  // minutes is too late for an unconfirmed transfer, while the one in a block is tested at 61
  // minutes.
  const cases: [reason: string, attempts: (typeof attempt)[], transfers: Transfer[]][] = [
    ["another recipient", [toFriend], [transfer("a1", { remote_addresses: ["ZxOther"] })]],
    ["an earlier payment", [attempt], [transfer("a1", inSeconds(-3600))]],
    ["a later payment", [attempt], [transfer("a1", inSeconds(16 * 60))]],
    ["a much later block", [attempt], [transfer("a1", { height: 9, ...inSeconds(61 * 60) })]],
    ["a payment with an answer", [attempt], [transfer("known")]],
    ["a failed payment", [attempt], [transfer("a1", { is_failed: true })]],
    ["another amount", [{ ...attempt, amount: "8 qUSD" }], [transfer("a1")]],
    ["another wallet", [{ ...attempt, wallet: "/w/b.zan" }], [transfer("a1")]],
    ["a swap", [{ ...attempt, recipient: SWAP_RECIPIENT }], [transfer("a1")]],
    ["two transfers", [attempt], [transfer("a1"), transfer("b2")]],
    ["two lost payments", [attempt, toFriend], [transfer("a1")]],
  ];
  for (const [reason, attempts, transfers] of cases) {
    await startPage();
    await recordSentRecipient("known", { address: friend }, Date.now());
    for (const lost of attempts) await rememberUnknownSend(lost);
    await settle(transfers);
    assert.equal(getSentRecipient("a1"), undefined, reason);
    // Warnings are looked up by recipient and wallet, so with two lost payments each one sees only
    // its own amount.
    for (const lost of attempts) assert.deepEqual(warnedAsUnknown(lost), [lost.amount], reason);
  }
});
