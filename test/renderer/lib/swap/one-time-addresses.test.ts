import assert from "node:assert/strict";
import { beforeEach, test } from "node:test";
import {
  isSwapDeposit,
  notePaidAddress,
  oneTimeAddressWarning,
} from "../../../../app/renderer/lib/swap/one-time-addresses.js";
import type { SwapOrder } from "../../../../app/renderer/lib/swap/order/order.js";
import { keptOnDisk, startWithKeptItems } from "../../../support/kept-items.js";
import { ADDRESS, PAYOUT, sampleOrder } from "./sample-order.js";

const HOUR_MS = 60 * 60_000;
const PAID =
  "This address was for one swap, which may already be paid. A second payment may be lost.";
const ENDED =
  "This address was for one swap, which has ended. Money that you send to it now may be lost.";

/** An order that was made an hour ago and waits for its deposit. */
const makeOrder = (changes: Partial<SwapOrder> = {}) =>
  sampleOrder({ startedAt: Date.now() - HOUR_MS, ...changes });

const withDeposit = (deposit: Partial<SwapOrder["deposit"]>) =>
  makeOrder({ deposit: { ...makeOrder().deposit!, ...deposit } });

/** A page's saved swaps. */
const swapsOf = (...orders: SwapOrder[]) =>
  JSON.stringify({
    format: 2,
    entries: orders.map((envelope) => {
      const id = `cross:${envelope.txId}`;
      return { id, kind: "cross", orderId: envelope.txId, envelope };
    }),
    onCard: null,
  });

const startWithOrders = (...orders: SwapOrder[]) =>
  startWithKeptItems({ zuderud_eviduv_ethereum_swaps: swapsOf(...orders) });

beforeEach(() => startWithKeptItems());

test("warns of a deposit address unless an order still waits for its payment", async () => {
  const day = 24 * HOUR_MS;
  const cases: [string, SwapOrder[], string][] = [
    ["waits", [makeOrder()], ""],
    ["was paid from its card", [makeOrder({ payTxId: "ab".repeat(32) })], PAID],
    ["may have been paid", [makeOrder({ payment: { state: "unknown", at: 1 } })], PAID],
    ["has its deposit", [makeOrder({ depositSeenAt: 1 })], PAID],
    ["is being exchanged", [makeOrder({ status: "exchanging" })], PAID],
    ["is complete", [makeOrder({ status: "success" })], ENDED],
    ["expired", [makeOrder({ status: "expired" })], ENDED],
    ["is too old", [makeOrder({ startedAt: Date.now() - 2 * day })], ENDED],
    ["is past its deadline", [withDeposit({ expiresAt: Date.now() - 1 })], ENDED],
    ["reuses an address", [makeOrder(), makeOrder({ txId: "a0", status: "success" })], ""],
    ["has a memo", [{ ...withDeposit({ extraId: "77" }), status: "success" }], ""],
  ];
  for (const [name, orders, warning] of cases) {
    await startWithOrders(...orders);
    assert.equal(oneTimeAddressWarning(ADDRESS), warning, name);
    // A QR code may hold the address in upper case.
    assert.equal(oneTimeAddressWarning(ADDRESS.toUpperCase()), warning, name);
    assert.equal(isSwapDeposit(ADDRESS), true, name);
    assert.deepEqual([oneTimeAddressWarning(PAYOUT), isSwapDeposit(PAYOUT)], ["", false], name);
  }
});

test("finds the orders of every page", async () => {
  const pages = [
    "zuderud_eviduv_swaps",
    "zuderud_eviduv_bitcoin_swaps",
    "zuderud_eviduv_ethereum_swaps",
    "zuderud_eviduv_monero_swaps",
  ];
  for (const key of pages) {
    await startWithKeptItems({ [key]: swapsOf(makeOrder({ status: "success" })) });
    assert.equal(oneTimeAddressWarning(ADDRESS), ENDED, key);
  }
});

test("remembers a payment that the order's page doesn't know of, even without the order", async () => {
  await startWithOrders(makeOrder());
  await notePaidAddress(PAYOUT);
  assert.equal(oneTimeAddressWarning(ADDRESS), "");
  await notePaidAddress(ADDRESS);
  assert.equal(oneTimeAddressWarning(ADDRESS), PAID);
  const items = Object.fromEntries(keptOnDisk.items);
  await startWithKeptItems(items);
  assert.equal(oneTimeAddressWarning(ADDRESS), PAID);

  // The provider issued the same address again.
  const next = swapsOf(makeOrder({ txId: "a2" }), makeOrder());
  await startWithKeptItems({ ...items, zuderud_eviduv_ethereum_swaps: next });
  assert.equal(oneTimeAddressWarning(ADDRESS), "");

  await startWithKeptItems({ ...items, zuderud_eviduv_ethereum_swaps: swapsOf() });
  assert.deepEqual([oneTimeAddressWarning(ADDRESS), isSwapDeposit(ADDRESS)], [ENDED, true]);
});

test("a payment's record that can't be saved does no harm", async () => {
  await startWithOrders(makeOrder());
  keptOnDisk.isFull = true;
  await notePaidAddress(ADDRESS);
  assert.equal(oneTimeAddressWarning(ADDRESS), "");
});
