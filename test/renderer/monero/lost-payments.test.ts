/*
 * Feeds made-up transfer lists to the Monero history loader and checks what becomes of a payment
 * whose outcome is unknown. A test records an attempt, either directly or through a send that gets
 * no answer, then passes lists to loadHistory through read. The warnings, the transaction notes
 * and the list of unknown sends show whether the attempt was matched to a listed transaction. The
 * stubbed wallet's replies and the renderer's state outlive a test, so they have to be set again
 * before they are relied on.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import {
  listUnknownSends,
  rememberUnknownSend,
} from "../../../app/renderer/lib/send/send-attempts.js";
import { loadHistory } from "../../../app/renderer/monero/history/load-history.js";
import { initLostPayments } from "../../../app/renderer/monero/history/lost-payments.js";
import { toAttempt } from "../../../app/renderer/monero/send/payment.js";
import { send } from "../../../app/renderer/monero/send/transfer.js";
import { state } from "../../../app/renderer/monero/state.js";
import { txNotes } from "../../../app/renderer/monero/tx-notes.js";
import { startWithKeptItems } from "../../support/kept-items.js";
import { warnedAsUnknown, warnedAsWaiting } from "../../support/send-warning.js";

const XMR = 10 ** 12;
const payment = { wallet: "/w/alice", recipient: "4Bob", assetId: "XMR" };
/**
 * The amount is 1250.5 XMR in atomic units: 1250.5 × 10^12 = 1,250,500,000,000,000. It has to stay
 * equal to the amount in sent, or no listed transaction would match the attempt.
 */
const confirmed = {
  walletFile: payment.wallet,
  accountIndex: 0,
  address: payment.recipient,
  amountAtomic: 1250_500_000_000_000n,
  note: "Rent",
  repeatWarning: "seen",
};
const attempt = toAttempt(confirmed);
/**
 * By default this is a perfect match for the attempt: same recipient, same amount, made now. A
 * test overrides one or two fields to make a near miss. The timestamp is taken at the call, so
 * under a mocked clock it follows that clock.
 */
const sent = (more: object = {}) => ({
  txid: "a1",
  amount: 1250.5 * XMR,
  timestamp: Math.floor(Date.now() / 1000),
  destinations: [{ address: "4Bob", amount: 1250.5 * XMR }],
  ...more,
});

/**
 * The stub reads both variables when it is called, so assigning them changes the next reply
 * without building a new stub.
 */
let lists: object = {};
let transferReply: object = {};
globalThis.monero = {
  rpc: async ({ method }: { method: string }) =>
    method === "transfer" ? transferReply : { ok: true, data: { result: lists } },
} as unknown as typeof monero;
initLostPayments();

/**
 * Makes the answer the wallet's current lists and loads the history once. The lists stay in place
 * afterwards, until the next call replaces them.
 */
async function read(answer: object): Promise<void> {
  lists = answer;
  await loadHistory();
  // What the history settles is written to disk.
  await new Promise((resolve) => setTimeout(resolve, 10));
}

test("a payment whose answer was lost is settled once the wallet lists it in a block", async () => {
  await startWithKeptItems();
  state.currentWalletFile = payment.wallet;
  await rememberUnknownSend(attempt);
  // Each entry misses the attempt in one respect: b1 has another amount, b2 another recipient, b3
  // is an hour too old, b4 is incoming and b5 failed. Together they must leave the payment
  // unknown.
  const others = {
    out: [
      sent({ txid: "b1", amount: XMR }),
      sent({ txid: "b2", destinations: [{ address: "4Carol", amount: 1250.5 * XMR }] }),
      sent({ txid: "b3", timestamp: sent().timestamp - 3600 }),
    ],
    in: [sent({ txid: "b4" })],
    failed: [sent({ txid: "b5" })],
  };
  await read(others);
  assert.deepEqual(warnedAsUnknown(payment), [attempt.amount]);

  // While a send is in progress, even a perfect match settles nothing. The same lists are read
  // again once the flag is cleared, so the flag alone makes the difference.
  state.sendInProgress = true;
  await read({ ...others, pending: [sent({ height: 0 })] });
  assert.deepEqual(warnedAsUnknown(payment), [attempt.amount]);
  state.sendInProgress = false;
  await read({ ...others, pending: [sent({ height: 0 })] });
  assert.deepEqual(warnedAsUnknown(payment), []);
  assert.deepEqual(warnedAsWaiting(payment), [attempt.amount]);
  assert.equal(txNotes.getTxNote("a1"), "Rent");

  // After a rescan.
  const found = sent({ height: 90, destinations: undefined });
  // The transaction has lost its recipient here, so the warning can end only through the hash a1,
  // which the attempt got when it was matched above.
  await read({ out: [...others.out, found] });
  assert.deepEqual(warnedAsWaiting(payment), []);

  // The next equal payment is another one.
  await rememberUnknownSend(attempt);
  // Transaction a1 already belongs to the first payment. If it could be matched twice, the second
  // payment would count as sent though nothing shows that it was.
  await read({ out: [...others.out, found] });
  assert.deepEqual(warnedAsUnknown(payment), [attempt.amount]);
});

test("warns of a payment until the wallet can name its recipient", async () => {
  await startWithKeptItems();
  state.currentWalletFile = payment.wallet;
  const unnamed = { destinations: undefined, height: 0 };
  // Two things end the warning: a pending entry that names its recipient, or an entry in a block,
  // even one without a recipient.
  const ends = [{ pending: [sent()] }, { out: [sent({ ...unnamed, height: 90 })] }];
  for (const end of ends) {
    transferReply = { ok: true, data: { result: { tx_hash: "a1" } } };
    await send(confirmed, () => false);
    // The wallet may list nothing yet, or list the transaction without its destinations. In these
    // states a second payment to the same address couldn't be recognised from the history, so the
    // warning has to stay.
    for (const lists of [{}, { pool: [sent(unnamed)] }, { pending: [sent(unnamed)] }]) {
      await read(lists);
      assert.deepEqual(warnedAsWaiting(payment), [attempt.amount], JSON.stringify(lists));
    }
    await read(end);
    assert.deepEqual(warnedAsWaiting(payment), []);
  }
});

test("a lost payment with a known hash is only that transaction, and an answered one is never taken for a lost one", async () => {
  await startWithKeptItems();
  state.currentWalletFile = payment.wallet;
  transferReply = { ok: true, data: { result: { tx_hash: "c1" } } };
  await send(confirmed, () => false);
  const earlier = sent({ txid: "c1", height: 90 });
  const notes = () => ["c1", "c2"].map((txId) => txNotes.getTxNote(txId));

  // The application ended before this payment had an answer.
  await rememberUnknownSend(attempt);
  // Transaction c1 fits the lost payment in recipient and amount, but it was the answer to the
  // earlier send. The empty note for c1 shows that the lost payment's note wasn't attached to it.
  await read({ out: [earlier] });
  assert.deepEqual([warnedAsUnknown(payment), notes()], [[attempt.amount], ["", ""]]);

  await startWithKeptItems();
  // The failure carries the hash c2, so from here on only c2 can settle the payment. The equal
  // transaction c3 is listed first to show that a matching amount and recipient don't suffice.
  transferReply = { ok: false, error: "[SEND_OUTCOME_UNKNOWN] no answer", txid: "c2" };
  let checks = 0;
  // The callback returns false at its first call and true at later ones.
  await assert.rejects(
    send(confirmed, () => checks++ > 0),
    /no answer/,
  );
  await read({ out: [earlier], pending: [sent({ txid: "c3" })] });
  assert.deepEqual([warnedAsUnknown(payment), notes()], [[attempt.amount], ["", ""]]);
  await read({ out: [earlier], pending: [sent({ txid: "c2" })] });
  assert.deepEqual([warnedAsWaiting(payment), notes()], [[attempt.amount], ["", "Rent"]]);
  // A failed entry with the known hash ends the warning, whereas b5 in the first test, matched
  // without a hash, settled nothing.
  await read({ out: [earlier], failed: [sent({ txid: "c2" })] });
  assert.deepEqual(warnedAsWaiting(payment), []);
});

test("a lost payment most likely wasn't sent if a connected wallet doesn't list it after half an hour", async (t) => {
  await startWithKeptItems();
  state.currentWalletFile = payment.wallet;
  // Only Date is mocked. The timeout in read stays real, so it still ends by itself.
  t.mock.timers.enable({ apis: ["Date"], now: Date.now() });
  const minute = 60_000;
  const caughtUp = { status: "running", walletHeight: 90, daemonHeight: 90 } as const;
  await rememberUnknownSend(attempt);
  const twins = [sent({ txid: "e1" }), sent({ txid: "e2" })];
  // The delays add up: 29 minutes, then 31, where the clock stays for the remaining cases. Each
  // case after the first breaks one condition, apart from the one expected to be true: an
  // unreachable node, a syncing node, a wallet 10 blocks behind, two candidates, or one candidate
  // that is too late.
  const cases = [
    [29 * minute, caughtUp, [], false],
    [2 * minute, { ...caughtUp, nodeUnreachable: true }, [], false],
    [0, { ...caughtUp, isNodeSyncing: true }, [], false],
    [0, { ...caughtUp, walletHeight: 80 }, [], false],
    // Either may be the payment.
    [0, caughtUp, twins, false],
    [0, caughtUp, [], true],
    // Mined too late to be certainly this payment.
    [0, caughtUp, [sent({ height: 91, timestamp: sent().timestamp + 3 * 3600 })], false],
  ] as const;
  for (const [later, program, out, isUnsent] of cases) {
    t.mock.timers.tick(later);
    state.program = program;
    await read({ out });
    const [lost] = listUnknownSends(payment.wallet);
    assert.equal(lost?.isLikelyUnsent ?? false, isUnsent, JSON.stringify([program, out]));
  }
  // A payment already judged as likely unsent can still turn up. Its timestamp is 31 minutes after
  // the attempt, which is close enough to settle it, unlike the three hours above.
  await read({ out: [sent({ height: 91 })] });
  assert.deepEqual(listUnknownSends(payment.wallet), []);
});

test("a lost payment is settled even if the disk was full in between", async (t) => {
  await startWithKeptItems();
  state.currentWalletFile = payment.wallet;
  await rememberUnknownSend(attempt);
  const pending = [sent({ txid: "d1" })];
  // The original function is taken before the mock replaces it, since the mock passes successful
  // writes on to it.
  const { keptWrite } = zano;
  let room = 0;
  t.mock.method(zano, "keptWrite", async (...item: Parameters<typeof keptWrite>) => {
    if (room-- <= 0) throw new Error("ENOSPC: no space left on device");
    return keptWrite(...item);
  });
  // The loop assigns the outer room, which the mock counts down. With 1, the first write of a read
  // succeeds and the next one throws; Infinity never runs out. However far an interrupted read
  // got, a later one has to finish the work, including the note.
  for (room of [1, 1, 1, Infinity]) await read({ pending });
  assert.deepEqual([warnedAsUnknown(payment), txNotes.getTxNote("d1")], [[], "Rent"]);
});
