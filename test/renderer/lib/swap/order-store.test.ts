/*
 * Checks the store that holds a page's swap orders: the history rows and the one order on the
 * card. Tests change an order, write it, and often restart, which reloads the kept items from disk
 * and opens a new store, so that only saved data counts. Writes report whether they were saved and
 * whether anything changed. The cases cover simultaneous writers, a full disk, orders without an
 * id, interrupted payments and damaged files.
 */
import "../../../support/swap-payments.js";
import assert from "node:assert/strict";
import { beforeEach, test } from "node:test";
import { createSwapOrderStore } from "../../../../app/renderer/lib/swap/order-store.js";
import type { SwapOrder } from "../../../../app/renderer/lib/swap/order/order.js";
import { beginSwapPayment } from "../../../../app/renderer/lib/swap/pay-records.js";
import { keptOnDisk, startWithKeptItems } from "../../../support/kept-items.js";

const KEY = "zuderud_eviduv_swaps";

beforeEach(() => startWithKeptItems());

/** The store of a newly started page. */
const openStore = () => createSwapOrderStore(KEY);

/**
 * Starts again from the items now on disk; whatever the old store held only in memory is gone.
 */
async function restart() {
  await startWithKeptItems(Object.fromEntries(keptOnDisk.items));
  return openStore();
}

const makeOrder = (fields: Partial<SwapOrder> = {}): SwapOrder => ({
  txId: "a1",
  provider: "exolix",
  status: "waiting",
  amount: 5,
  coinFrom: "ZANO",
  coinTo: "BTC",
  envelope: {},
  ...fields,
});

test("restores the order on the card after a restart, with its row in the history", async () => {
  const store = openStore();
  const order = makeOrder({ payTxId: null });
  assert.deepEqual(await store.write(order, { onCard: true }), { ok: true, changed: true });
  const text = keptOnDisk.items.get(KEY);
  // Writing the same content again succeeds but reports no change, and the saved text stays as it
  // was.
  assert.deepEqual(await store.write(order, { onCard: true }), { ok: true, changed: false });
  assert.equal(keptOnDisk.items.get(KEY), text);

  order.status = "exchanging";
  order.envelope = {};
  // No card option is given, yet the card follows, because the order with this id is already on
  // it.
  await store.write(order);
  const restarted = await restart();
  const [row, ...others] = restarted.history.list();
  assert.equal(others.length, 0);
  // The row is derived from the order: its id is the txId after "cross:", and the receiving side
  // shows only the coin, as no payout amount is known.
  const { id, kind, status, fromText, toText } = row!;
  assert.deepEqual(
    [id, kind, status, fromText, toText],
    ["cross:a1", "cross", "exchanging", "5 ZANO", "BTC"],
  );
  assert.equal(restarted.readActive()?.status, "exchanging");
  assert.equal(await restarted.clearActive(), true);
  assert.equal((await restart()).readActive(), null);
});

test("keeps the changes of all that use an order at the same time", async () => {
  await openStore().write(makeOrder());
  const store = await restart();
  // These are two separate copies of one order. The second still has no payment when it is
  // written, and the first still says "waiting", so each write may bring in only what its own copy
  // changed; saving whole copies would lose one of the changes.
  const [payment, refresh] = [store.read("a1")!, store.read("a1")!];
  payment.payment = { state: "started", at: 5 };
  const paid = store.write(payment);
  refresh.status = "confirming";
  await Promise.all([paid, store.write(refresh)]);
  const saved = (await restart()).read("a1")!;
  assert.deepEqual([saved.payment?.at, saved.status], [5, "confirming"]);
});

test("saves a change deep within an order", async () => {
  const store = openStore();
  await store.write(makeOrder({ signSteps: [{ step: "approve" }] }));
  const order = store.read("a1")!;
  // Only a nested value changes here. The store would miss it if it compared just the top level,
  // or if read handed out its own object.
  order.signSteps![0]!.step = "deposit";
  assert.deepEqual(await store.write(order), { ok: true, changed: true });
  assert.deepEqual(store.read("a1")?.signSteps, [{ step: "deposit" }]);
});

test("reports an order that can't be saved, and keeps the old one", async () => {
  const store = openStore();
  const order = makeOrder();
  await store.write(order, { onCard: true });
  keptOnDisk.isFull = true;
  order.payment = { state: "started", at: 5 };
  assert.deepEqual(await store.write(order), { ok: false, changed: false });
  assert.equal(await store.clearActive(), false);
  // The failed write must leave the stored order as it was. If the store took the new version for
  // saved, the retry below would have nothing to write.
  assert.equal(store.history.list()[0]!.envelope!.payment, undefined);
  keptOnDisk.isFull = false;
  assert.equal((await store.write(order)).ok, true);
});

test("an order without an id is kept only on the card", async () => {
  const store = openStore();
  const order = makeOrder({ txId: null, runId: "r1" });
  // Without an id there is no row to file the order under, so a write that doesn't put it on the
  // card is refused.
  assert.deepEqual(await store.write(order), { ok: false, changed: false });
  await store.write(order, { onCard: true });
  const restarted = await restart();
  assert.deepEqual(restarted.readActive(), { ...order, txId: null });
  assert.deepEqual(restarted.history.list(), []);
});

test("tracks a bridge deposit from the moment its wallet may send it, even after it leaves the card", async () => {
  const store = openStore();
  const order = makeOrder({ txId: null, route: "bridge", runId: "r1" });
  await store.write(order, { onCard: true });
  // The uuid gives the bridge order an identity: from then on it is filed as "dep:u1", which keeps
  // it findable after the card is cleared.
  order.uuid = "u1";
  await store.write(order, { onCard: true });
  assert.equal((await restart()).readActive()?.txId, "dep:u1");
  await store.clearActive();
  const restarted = await restart();
  assert.equal(restarted.readActive(), null);
  assert.equal(restarted.history.list()[0]?.orderId, "dep:u1");

  order.payTxId = "ab";
  // This object was never read from the new store, but the payment still reaches the row "dep:u1".
  assert.equal((await restarted.write(order)).ok, true);
  assert.equal(restarted.read("dep:u1")?.payTxId, "ab");
});

test("removes an unpaid order, and no other", async () => {
  const store = openStore();
  const refused = makeOrder({ txId: null, runId: "r1", uuid: "u1" });
  await store.write(refused);
  await store.write(makeOrder({ txId: null, runId: "r2" }), { onCard: true });
  // The order on the card is run r2, so removing r1 leaves it there. Once r1 itself is on the
  // card, removing it empties the card too.
  assert.equal(await store.remove(refused), true);
  assert.deepEqual([store.history.list(), store.readActive()?.runId], [[], "r2"]);
  await store.write(refused, { onCard: true });
  await store.remove(refused);
  assert.equal(store.readActive(), null);
});

test("a card that is cleared while its order is being saved stays empty", async () => {
  const store = openStore();
  const order = makeOrder();
  // Both calls start before either has finished, and the later one must win; a write that ends
  // late must not bring the card back.
  await Promise.all([store.write(order, { onCard: true }), store.clearActive()]);
  assert.equal(store.readActive(), null);
});

test("a restart marks an order whose payment was interrupted before the order was saved", async () => {
  const store = openStore();
  const order = makeOrder({ txId: "cut-off" });
  await store.write(order, { onCard: true });
  // This records the beginning of the payment apart from the order, which is not written again.
  // After the restart the two are joined: a payment that began without a known end reads as
  // "unknown".
  assert.equal((await beginSwapPayment(order)).ok, true);
  const read = (await restart()).readActive()!;
  assert.equal(read.payment?.state, "unknown");
  assert.equal((await store.write(read)).ok, true);
});

test("the history keeps 50 swaps, and the order on the card whatever its age", async () => {
  const store = openStore();
  await store.write(makeOrder({ txId: "old" }));
  await store.write(makeOrder({ txId: "card" }), { onCard: true });
  for (let n = 1; n <= 50; n++) {
    assert.equal(await store.history.upsert({ id: `native:${n}`, kind: "native" }), true);
  }
  await store.history.upsert({ id: "native:7", toText: "5 qUSD" });
  const rows = store.history.list();
  // The 50 newest rows remain, plus the one on the card, which makes 51. The newest comes first,
  // so native:7 is at index 50 - 7 = 43: its update changed the text without moving the row up.
  assert.deepEqual([rows.length, rows[0]!.id, rows[43]!.toText], [51, "native:50", "5 qUSD"]);
  assert.equal(store.read("old"), null);
  assert.equal(store.readActive()?.txId, "card");
});

test("skips a damaged record, and copies the file before the next write", async () => {
  await openStore().write(makeOrder());
  const kept = keptOnDisk.read(KEY) as { entries: object[] };
  // Two entries are unusable, a bare number and a row with an empty id, ahead of the good one.
  const damaged = JSON.stringify({ ...kept, entries: [5, { id: "" }, ...kept.entries] });
  await startWithKeptItems({ [KEY]: damaged });
  const store = openStore();
  assert.equal(store.history.list().length, 1);
  await store.write(makeOrder({ txId: "a2" }));
  // The copy holds the text from before the write, which would otherwise erase the damaged entries
  // for good.
  assert.deepEqual(keptOnDisk.copies, [damaged]);
  assert.equal(store.history.list().length, 2);
});
