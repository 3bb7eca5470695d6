/*
 * Follows a swap payment from its start to its recorded outcome, through the calls that `zano`
 * offers the page. Beginning a payment gives a token, and only that token can end it; the record
 * left behind is then looked up by order or applied to a saved order. Tests that begin payments
 * use order ids of their own, and one that replaces a `zano` function puts the real one back
 * afterwards.
 */
import "../../../support/swap-payments.js";
import assert from "node:assert/strict";
import { mock, test } from "node:test";
import type { SwapPayBeginAnswer } from "../../../../app/contract/records/swap-payments.js";
import type { SwapOrder } from "../../../../app/renderer/lib/swap/order/order.js";
import { orderKey, paying } from "../../../../app/renderer/lib/swap/order/payment-state.js";
import {
  applyKnownPayRecord,
  applyPayRecord,
  beginSwapPayment,
  endSwapPayment,
  loadPayRecords,
  payRecordFor,
} from "../../../../app/renderer/lib/swap/pay-records.js";

/**
 * 64 hex digits, which pass for a transaction id where text like "(submitted)" does not.
 */
const HASH = "ab".repeat(32);

const makeOrder = (fields: Partial<SwapOrder>): SwapOrder => ({
  status: "waiting",
  envelope: {},
  ...fields,
});

async function begin(order: SwapOrder): Promise<string> {
  const start = await beginSwapPayment(order);
  assert.ok(start.ok, JSON.stringify(start));
  return start.token;
}

/** Waits until every pending request has finished. */
const settle = () => new Promise(setImmediate);

test("identifies an order the same way wherever it is paid from", async () => {
  // The padded id and blank provider must lead to the same record as "a1" with "EXOLIX" or
  // "Exolix": ids are trimmed, a blank provider counts as exolix, and case is ignored.
  const order = makeOrder({ txId: " a1 ", provider: " " });
  const token = await begin(order);
  assert.equal(payRecordFor(makeOrder({ txId: "a1", provider: "EXOLIX" }))?.state, "started");
  const again = await beginSwapPayment(makeOrder({ txId: "a1", provider: "Exolix" }));
  // A refused second start hands back the earlier record. Had it been accepted, the left side
  // would be false and the comparison would fail too.
  assert.equal(!again.ok && again.record?.state, "started");

  // A wrong token leaves the record as it was. The right one with "refused" removes it, so the
  // order can be paid again below.
  assert.equal(await endSwapPayment(order, "another", { outcome: "refused" }), false);
  assert.equal(payRecordFor(order)?.state, "started");
  assert.equal(await endSwapPayment(order, token, { outcome: "refused" }), true);
  assert.equal(payRecordFor(order), null);
  await begin(order);
});

test("never pays an order without an id", async () => {
  const order = makeOrder({ txId: null });
  assert.deepEqual(await beginSwapPayment(order), { ok: false });
  assert.equal(await endSwapPayment(order, "token", { outcome: "refused" }), false);
  assert.equal(payRecordFor(order), null);
});

test("takes back a start that the main process confirms too late", async (t) => {
  const order = makeOrder({ txId: "late" });
  const { swapPayBegin } = zano;
  let answer!: (yes: SwapPayBeginAnswer) => void;
  const late = new Promise<SwapPayBeginAnswer>((resolve) => (answer = resolve));
  mock.timers.enable({ apis: ["setTimeout"] });
  t.after(() => {
    mock.timers.reset();
    Object.assign(zano, { swapPayBegin });
  });
  // The page's request hangs while the real function, called directly, records the start and
  // yields the answer to deliver later. Timers are mocked before the start, so 15 seconds of
  // ticking make the page give up.
  Object.assign(zano, { swapPayBegin: () => late });
  const start = beginSwapPayment(order);
  const yes = await swapPayBegin({ provider: "exolix", orderId: "late" });
  mock.timers.tick(15_000);
  assert.deepEqual(await start, { ok: false });
  Object.assign(zano, { swapPayBegin });
  // A failure that names no earlier payment.
  assert.deepEqual(await beginSwapPayment(order), { ok: false });

  // The late answer carries a token, with which the start can be ended. Nothing returns a promise
  // for that work, so the test has to let it settle before a new start can succeed.
  answer(yes);
  await settle();
  await begin(order);
});

test("unreadable records don't count as an empty list", async (t) => {
  const { swapPayRecords } = zano;
  t.after(() => Object.assign(zano, { swapPayRecords }));
  for (const unread of [async () => null, () => Promise.reject(new Error("gone"))]) {
    Object.assign(zano, { swapPayRecords: unread });
    assert.equal(await loadPayRecords(), false);
  }
  Object.assign(zano, { swapPayRecords: async () => [] });
  assert.equal(await loadPayRecords(), true);
});

test("a saved order learns the outcome of its payment at the next start", async () => {
  // The next two payments go straight to `zano`, past this page's own functions, so the page can
  // learn of them only by loading the records.
  const sent = makeOrder({ txId: "sent", provider: "zavar" });
  await endSwapPayment(sent, await begin(sent), { outcome: "sent", txId: HASH });
  const unnamed = makeOrder({ txId: "unnamed", provider: "zavar" });
  await endSwapPayment(unnamed, await begin(unnamed), { outcome: "sent", txId: "(submitted)" });
  const { swapPayBegin, swapPayEnd } = zano;
  const cutOff = { provider: "zavar", orderId: "cut-off" };
  await swapPayBegin(cutOff);
  const elsewhere = { provider: "zavar", orderId: "elsewhere" };
  const yes = await swapPayBegin(elsewhere);
  assert.ok(yes.ok);
  await swapPayEnd({ ...elsewhere, token: yes.token, outcome: "sent", txId: HASH });

  assert.equal(await loadPayRecords(), true);
  const states = ["sent", "unnamed", "cut-off", "elsewhere", "unpaid"].map((txId) => {
    // Each order was expired by the local clock alone. A record showing that it was or may have
    // been paid sets it back to waiting; "unpaid" has no record and stays expired.
    const order = makeOrder({ txId, provider: "zavar", status: "expired", expiredLocally: 5 });
    const isChanged = applyKnownPayRecord(order);
    assert.equal(order.status, isChanged ? "waiting" : "expired");
    assert.equal(order.payTxId, order.payment?.state === "sent" ? HASH : undefined);
    return order.payment?.state;
  });
  // "(submitted)" names no transaction and "cut-off" never ended, so both become unknown and get
  // no `payTxId`.
  assert.deepEqual(states, ["sent", "unknown", "unknown", "sent", undefined]);
});

test("leaves a payment to the page that is making it", async (t) => {
  const order = makeOrder({ txId: "under-way" });
  const key = orderKey(order);
  t.after(() => paying.delete(key));
  await begin(order);
  // While the key is in `paying`, the record is held back, since the payment's own page will write
  // the outcome. Once the key is gone, the same record applies.
  paying.add(key);
  assert.equal(applyKnownPayRecord(order), false);
  paying.delete(key);
  assert.equal(applyKnownPayRecord(order), true);
});

test("a record changes only an order that knows less", () => {
  const sent = { state: "sent", at: 5, txId: HASH } as const;
  const started = { state: "started", at: 5 } as const;
  const own = { state: "started", at: 1 } as const;
  // An order that already has a `payTxId`, even "(unknown)", or an equally advanced payment keeps
  // what it has; a later `at` alone is no news. Going from started to sent is, and brings the hash
  // along.
  assert.equal(applyPayRecord(makeOrder({ payTxId: "other" }), sent), false);
  assert.equal(applyPayRecord(makeOrder({ payTxId: "(unknown)" }), started), false);
  assert.equal(applyPayRecord(makeOrder({ payment: own }), started), false);
  const order = makeOrder({ payment: own });
  assert.equal(applyPayRecord(order, sent), true);
  assert.deepEqual([order.payTxId, order.payment], [HASH, sent]);
});
