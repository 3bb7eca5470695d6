/*
 * Checks the warning shown before money goes to the deposit address of a swap. The answer is drawn
 * from two sources: the orders that the swap pages saved, and the payments noted by
 * notePaidAddress. Each test first puts its orders into the kept items and starts from them, then
 * asks about an address, alone or together with a planned payment. An order that still waits
 * allows the payment, one that may be paid or has ended gives a warning.
 */
import assert from "node:assert/strict";
import { beforeEach, test } from "node:test";
import {
  type AddressPayment,
  isSwapDeposit,
  notePaidAddress,
  oneTimeAddressWarning,
} from "../../../../app/renderer/lib/swap/one-time-addresses.js";
import type { SwapOrder } from "../../../../app/renderer/lib/swap/order/order.js";
import { keptOnDisk, startWithKeptItems } from "../../../support/kept-items.js";
import { ADDRESS, BTC, PAYOUT, sampleOrder } from "./sample-order.js";

const HOUR_MS = 60 * 60_000;
const PAID =
  "This address was for one swap, which may already be paid. A second payment may be lost.";
const ENDED =
  "This address was for one swap, which has ended. Money that you send to it now may be lost.";

/** An order that was made an hour ago and waits for its deposit. */
const makeOrder = (changes: Partial<SwapOrder> = {}) =>
  sampleOrder({ startedAt: Date.now() - HOUR_MS, ...changes });

/**
 * Changes single fields of the sample deposit and keeps the rest, so the address and the amount
 * still match.
 */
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

/** What the sample order asks for, unless the changes say otherwise. */
const payTo = (address: string, changes: Partial<AddressPayment> = {}): AddressPayment => ({
  address,
  asset: BTC,
  amountAtomic: 50_000_000n,
  ...changes,
});

beforeEach(() => startWithKeptItems());

test("warns of a deposit address unless an order still waits for its payment", async () => {
  const day = 24 * HOUR_MS;
  // One waiting order is enough to silence the warning, even if an ended order used the same
  // address. An address with a memo gives no warning either, although its swap has ended.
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
    // The address counts as a swap's deposit whatever the order's state, even where no warning is
    // due.
    assert.equal(isSwapDeposit(ADDRESS), true, name);
    assert.deepEqual([oneTimeAddressWarning(PAYOUT), isSwapDeposit(PAYOUT)], ["", false], name);
  }
});

test("says what the swap waits for if the payment is another one, which then doesn't count as its deposit", async () => {
  const usdt = { coin: "USDT", network: "ETH", ticker: "USDT", decimals: 6 };
  // The same coin on another network is another asset: this order wants USDT on BSC, while the
  // payment would be USDT on ETH.
  const bridged = withDeposit({ coinFrom: "USDT", networkFrom: "BSC", amount: "120" });
  const waitsForBtc = "The swap at this address waits for 0.5 BTC.";
  // The amount must match to the atomic unit: 49,999,999 is one short of 0.5 BTC. An order without
  // an amount can't be compared, so its payment passes. With two orders at one address, it is
  // enough to fit either. For an ended swap, the warning about its end replaces the one about the
  // asset.
  const cases: [string, SwapOrder[], Partial<AddressPayment>, string][] = [
    ["the right payment", [makeOrder()], {}, ""],
    ["another asset", [makeOrder()], { asset: usdt }, waitsForBtc],
    ["an asset that no swap takes", [makeOrder()], { asset: undefined }, waitsForBtc],
    ["another amount", [makeOrder()], { amountAtomic: 49_999_999n }, waitsForBtc],
    ["an unknown amount", [withDeposit({ amount: "" })], { amountAtomic: 1n }, ""],
    ["one of two orders", [withDeposit({ amount: "9" }), makeOrder({ txId: "a2" })], {}, ""],
    [
      "another network",
      [{ ...bridged, fromNetworkLabel: "BEP20" }],
      { asset: usdt, amountAtomic: 120_000_000n },
      "The swap at this address waits for 120 USDT (BEP20).",
    ],
    ["an address with a memo", [withDeposit({ extraId: "77" })], { asset: usdt }, ""],
    ["a swap that has ended", [makeOrder({ status: "success" })], { asset: usdt }, ENDED],
  ];
  for (const [name, orders, changes, warning] of cases) {
    await startWithOrders(...orders);
    assert.equal(oneTimeAddressWarning(ADDRESS, payTo(ADDRESS, changes)), warning, name);
  }
  await startWithOrders(makeOrder());
  // This payment is in the wrong asset, so it must not mark the order as paid; the right payment
  // is still welcome afterwards.
  await notePaidAddress(payTo(ADDRESS, { asset: usdt }));
  assert.equal(oneTimeAddressWarning(ADDRESS, payTo(ADDRESS)), "");
});

test("finds the orders of every page", async () => {
  const pages = [
    "zuderud_eviduv_swaps",
    "zuderud_eviduv_bitcoin_swaps",
    "zuderud_eviduv_ethereum_swaps",
    "zuderud_eviduv_monero_swaps",
  ];
  for (const key of pages) {
    // Only one page has saved swaps in each round, so a page that is left out of the search can't
    // hide behind another.
    await startWithKeptItems({ [key]: swapsOf(makeOrder({ status: "success" })) });
    assert.equal(oneTimeAddressWarning(ADDRESS), ENDED, key);
  }
});

test("remembers a payment that the order's page doesn't know of, even without the order", async () => {
  await startWithOrders(makeOrder());
  // A payment to some other address leaves the order's own address untouched.
  await notePaidAddress(payTo(PAYOUT));
  assert.equal(oneTimeAddressWarning(ADDRESS), "");
  await notePaidAddress(payTo(ADDRESS));
  assert.equal(oneTimeAddressWarning(ADDRESS), PAID);
  // The copy holds both the order and the noted payment, so the checks after it show what survives
  // a restart.
  const items = Object.fromEntries(keptOnDisk.items);
  await startWithKeptItems(items);
  assert.equal(oneTimeAddressWarning(ADDRESS), PAID);

  // The provider issued the same address again.
  const next = swapsOf(makeOrder({ txId: "a2" }), makeOrder());
  // The noted payment belongs to order a1. The new order a2 at the same address still waits for
  // its own, so no warning is due.
  await startWithKeptItems({ ...items, zuderud_eviduv_ethereum_swaps: next });
  assert.equal(oneTimeAddressWarning(ADDRESS), "");

  // With no order left, the noted payment alone still identifies the address, and the warning
  // changes from paid to ended.
  await startWithKeptItems({ ...items, zuderud_eviduv_ethereum_swaps: swapsOf() });
  assert.deepEqual([oneTimeAddressWarning(ADDRESS), isSwapDeposit(ADDRESS)], [ENDED, true]);
});

test("a payment's record that can't be saved does no harm", async () => {
  await startWithOrders(makeOrder());
  // The disk refuses writes from here on. The call must still finish without throwing, and the
  // payment isn't remembered in memory either.
  keptOnDisk.isFull = true;
  await notePaidAddress(payTo(ADDRESS));
  assert.equal(oneTimeAddressWarning(ADDRESS), "");
});
