/*
 * Checks the background refresh of saved orders that aren't on the card. It asks `track` about
 * each order that is still worth following, merges the answer into the stored order and calls
 * `onSaved` when that brought news. Tests vary the age and state of the orders, the replies, and
 * what happens in the store while a reply is pending.
 */
import assert from "node:assert/strict";
import { beforeEach, test } from "node:test";
import { createSwapOrderStore } from "../../../../app/renderer/lib/swap/order-store.js";
import {
  refreshOtherOrders,
  type RefreshOptions,
} from "../../../../app/renderer/lib/swap/refresh-orders.js";
import type { SwapOrder } from "../../../../app/renderer/lib/swap/order/order.js";
import { startWithKeptItems } from "../../../support/kept-items.js";
import { sampleOrder } from "./sample-order.js";

const DAY_MS = 24 * 60 * 60_000;

beforeEach(() => startWithKeptItems());

function openStore() {
  return createSwapOrderStore("zuderud_eviduv_bitcoin_swaps");
}

/** Returns how many orders were saved with news. */
async function refresh(options: Pick<RefreshOptions, "store" | "track"> & Partial<RefreshOptions>) {
  let saved = 0;
  await refreshOtherOrders({
    // Defaults that a test can override, as `options` is spread last.
    getCard: () => makeOrder("card"),
    isWithEnded: true,
    onSaved: () => saved++,
    ...options,
  });
  return saved;
}

/**
 * The sample's fixed start time is replaced by now, because an order's age decides whether it is
 * followed.
 */
const makeOrder = (txId: string, changes = {}) =>
  sampleOrder({ txId, startedAt: Date.now(), ...changes });

test("asks only about open orders that aren't on the card, and saves the news of each", async () => {
  const store = openStore();
  await store.write(makeOrder("ended", { status: "success" }));
  await store.write(makeOrder("card"), { onCard: true });
  await store.write(makeOrder("paid", { payTxId: "ab" }));
  await store.write(makeOrder("unpaid"));
  await store.history.upsert({ id: "native:1", kind: "native" });
  const asked: object[] = [];
  const track: RefreshOptions["track"] = async (order) => {
    asked.push(order);
    return { status: order.id === "paid" ? "Exchanging" : "waiting" };
  };
  // Even "unpaid", which stays waiting, counts as news the first time. The same replies again save
  // nothing.
  assert.equal(await refresh({ store, track }), 2);
  assert.deepEqual(asked, [
    { provider: "exolix", id: "unpaid", depositHash: "" },
    { provider: "exolix", id: "paid", depositHash: "ab" },
  ]);
  assert.equal(store.history.get("cross:paid")?.status, "exchanging");
  assert.equal(await refresh({ store, track }), 0);
});

test("follows orders that ended without a payout for a week, and takes whatever still comes", async () => {
  const store = openStore();
  // Six days lie within the week of following, eight beyond it.
  const [now, recent, old] = [0, 6, 8].map((days) => Date.now() - days * DAY_MS);
  const neverSigned = {
    route: "bridge",
    signError: "Refused.",
    envelope: { failureMessage: "Refused." },
  };
  // Orders start now unless a case says otherwise. A deposit seen six days ago keeps an order from
  // eight days ago in range. A reply of "waiting" doesn't reopen an ended order, and success is
  // final. Past the week, only a paid order gets one more question, and `isAskedLate` marks that
  // as used up.
  const cases: [changes: Partial<SwapOrder>, reply: string, status: string][] = [
    [{ status: "expired", payTxId: "ab" }, "exchanging", "exchanging"],
    // It may have been paid from another wallet.
    [{ status: "expired", startedAt: recent }, "success", "success"],
    [{ status: "failed", depositSeenAt: recent, startedAt: old }, "refunded", "refunded"],
    [{ status: "refunded" }, "sending", "sending"],
    [{ status: "expired" }, "waiting", "expired"],
    // The computer was off, so the exchange is asked once more.
    [{ status: "expired", payTxId: "ab", startedAt: old }, "success", "success"],
    [{ status: "expired", payTxId: "ab", startedAt: old, isAskedLate: true }, "success", "expired"],
    [{ status: "expired", startedAt: old, direction: "out" }, "success", "expired"],
    [{ status: "success" }, "failed", "success"],
    [{ status: "failed", ...neverSigned }, "waiting", "failed"],
  ];
  for (const [at, [changes]] of cases.entries()) {
    await store.write(makeOrder(String(at), { startedAt: now, ...changes }));
  }
  const readStatuses = () => cases.map((_, at) => store.read(String(at))?.status);
  const before = readStatuses();
  // Ids are positions in `cases`, which is how each order finds its reply.
  const track: RefreshOptions["track"] = async ({ id }) => ({ status: cases[Number(id)]![1] });
  // Without ended orders nothing is asked. This has to run first, while all statuses are still the
  // original ones.
  assert.equal(await refresh({ store, track, isWithEnded: false }), 0);
  assert.deepEqual(readStatuses(), before);
  await refresh({ store, track });
  assert.deepEqual(
    readStatuses(),
    cases.map(([, , status]) => status),
  );
});

test("keeps changes made to an order while its provider is being asked", async () => {
  const store = openStore();
  await store.write(makeOrder("a1"));
  // Plays the page that starts a payment while the reply is pending. The reply must go into the
  // order as stored by then; saving the copy read earlier would wipe out the payment.
  const pay = async () => {
    const order = store.read("a1")!;
    order.payment = { state: "started", at: 5 };
    await store.write(order);
    return { status: "confirming" };
  };
  assert.equal(await refresh({ store, track: pay }), 1);
  const { payment, status } = store.read("a1")!;
  assert.deepEqual([payment?.state, status], ["started", "confirming"]);

  let card: SwapOrder | null = null;
  // The order moves onto the card during the question. `getCard` is a function, so the refresh can
  // notice this afterwards and leave the order alone: nothing is saved and "success" is dropped.
  const reopen = async () => {
    card = store.read("a1");
    return { status: "success" };
  };
  assert.equal(await refresh({ store, track: reopen, getCard: () => card }), 0);
  assert.equal(store.read("a1")?.status, "confirming");
});

test("a provider has a week to answer before an unpaid order is given up", async () => {
  const store = openStore();
  // One minute past the week; "young" is a day younger and so still within it.
  const startedAt = Date.now() - 7 * DAY_MS - 60_000;
  await store.write(makeOrder("old", { startedAt }));
  await store.write(makeOrder("paid", { startedAt, payment: { state: "unknown", at: 5 } }));
  // It may have been paid from another wallet while this computer was asleep.
  await store.write(makeOrder("young", { startedAt: startedAt + DAY_MS }));
  const track = () => Promise.reject(new Error("gone"));
  // The rejections don't make the refresh itself fail. Only "old" is given up, since the unknown
  // payment of "paid" may have gone through.
  assert.equal(await refresh({ store, track }), 1);
  const statuses = ["old", "paid", "young"].map((id) => store.read(id)?.status);
  assert.deepEqual(statuses, ["expired", "waiting", "waiting"]);
});
