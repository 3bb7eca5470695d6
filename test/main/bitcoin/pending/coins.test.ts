/*
 * These tests cover which coins a new payment may spend, which ones it must spend, and what stands
 * in its way. A live payment holds its coins, so they are neither offered nor counted, while its
 * change is. One that was given up or refused might still be confirmed, so a new payment has to
 * share a coin with it, which makes it impossible for both to go through. The obstacle check then
 * applies these rules in a fixed order. Coins are named by a digit that begins their transaction
 * id.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import type { CoinEntry, PendingRecord } from "../../../../app/main/bitcoin/model.js";
import {
  recordsHolding,
  requiredCoins,
  spendableUtxos,
  withNewCoins,
  withoutSpentCoins,
} from "../../../../app/main/bitcoin/pending/coins.js";
import { planObstacle } from "../../../../app/main/bitcoin/pending/obstacles.js";
import { coin, id, listedCoin, makeRecord, NOW, script } from "./support.js";

const givenUp = { givenUpAt: NOW };
const refused = { refusedAt: NOW };
const toB = { payScript: script("b") };
/**
 * This payment's own coin 8 comes from a parent transaction that spent coin 2. Spending coin 2
 * elsewhere rules out the parent, and with it the payment.
 */
const afterOneWithCoin2 = makeRecord("8", {
  ...givenUp,
  parents: [{ txid: id("8"), spends: [coin("2")] }],
});

test("live payments reserve their coins", () => {
  const live = makeRecord("12");
  const records = [live, makeRecord("3", givenUp)];
  const utxos = [..."1234"].map((digit) => listedCoin(digit));
  const digits = (coins: readonly CoinEntry[]) => coins.map(({ txid }) => txid[0]).join("");
  // Coins 1 and 2 belong to the live payment and drop out. Coin 3 stays, because its payment was
  // given up.
  assert.equal(digits(spendableUtxos(utxos, records)), "34");
  assert.deepEqual(recordsHolding([coin("2"), coin("3")], records), [live]);
  // This is the same transaction with another output number, and so a different coin.
  assert.deepEqual(recordsHolding([coin("1", 1)], records), []);
});

test("the change of live payments counts once, whatever the server lists of them", () => {
  const first = makeRecord("1", { acceptedAt: NOW });
  const changeOf = ({ txid }: PendingRecord) => [{ ...listedCoin("0", 4_800n, 0), txid, vout: 1 }];
  // The second payment spends the change of the first. The chain leads from coin 1 to the first
  // change and on to the second, so of all these amounts just the last 4,800 may be counted.
  const second = { ...makeRecord("2"), inputs: [{ txid: first.txid, vout: 1 }] };
  const [firstChange, secondChange] = [first, second].flatMap(changeOf);
  const one = listedCoin("1");
  // In the first five rows the server is at different points of the chain, and the sum must not
  // move. In the last, coin 1 is missing and no change is listed, so something else spent it, and
  // the change of both payments is worth nothing.
  const cases: { name: string; listed: CoinEntry[]; settled?: boolean; left: bigint }[] = [
    { name: "neither", listed: [one], left: 4_800n },
    { name: "only the first", listed: [firstChange!], left: 4_800n },
    { name: "both", listed: [secondChange!], left: 4_800n },
    { name: "only the second", listed: [one, secondChange!], left: 4_800n },
    { name: "only the second, settled", listed: [one, secondChange!], settled: true, left: 4_800n },
    { name: "another payment with their coin", listed: [], left: 0n },
  ];
  for (const { name, listed, settled = false, left } of cases) {
    // The order doesn't matter.
    const pending = settled ? [first] : [second, first];
    const records = { pending, unsettled: settled ? [second] : [] };
    // New coins have to be added before spent ones are removed, since the first payment's change
    // is both: new to the server's list and already spent by the second payment.
    const coins = withoutSpentCoins(withNewCoins(listed, records, changeOf), pending);
    assert.equal(
      coins.reduce((sum, { valueSat }) => sum + valueSat, 0n),
      left,
      name,
    );
    // A server would refuse a payment with the change of one that it doesn't have.
    const isUntaken = !listed.includes(secondChange!) && !settled;
    if (isUntaken) assert.deepEqual(spendableUtxos(coins, pending), [], name);
  }
});

test("a new payment spends one coin of every payment that could still be repeated", () => {
  // The digits name the chosen coins in order. In the first row, coin 4 is the largest but isn't
  // part of the payment; coins 2 and 3 tie at 7, and the one listed first is taken.
  const cases: { listed: CoinEntry[]; records: PendingRecord[]; required: string }[] = [
    // The largest is the likeliest to be enough on its own.
    {
      listed: [listedCoin("1", 5n), listedCoin("2", 7n), listedCoin("3", 7n), listedCoin("4", 9n)],
      records: [makeRecord("123", givenUp)],
      required: "2",
    },
    // A confirmed coin is worth more than a large one.
    {
      listed: [listedCoin("1", 100_000n, 0), listedCoin("2", 1_000n)],
      records: [makeRecord("12", refused)],
      required: "2",
    },
    { listed: [listedCoin("1", 1_000n, -1)], records: [makeRecord("1", givenUp)], required: "1" },
    // One coin serves two payments that share it.
    {
      listed: [listedCoin("1"), listedCoin("2"), listedCoin("3")],
      records: [makeRecord("1", givenUp), makeRecord("12", givenUp), makeRecord("3", refused)],
      required: "13",
    },
    {
      listed: [listedCoin("1"), listedCoin("2")],
      records: [makeRecord("1"), makeRecord("2", { ...givenUp, failedAt: NOW })],
      required: "",
    },
    { listed: [listedCoin("2")], records: [makeRecord("1", givenUp)], required: "" },
    // Without this coin, the payment before the one that was given up can't be made either.
    { listed: [listedCoin("2")], records: [afterOneWithCoin2], required: "2" },
  ];
  for (const { listed, records, required } of cases) {
    const coins = requiredCoins(listed, records);
    assert.equal(coins.map(({ txid }) => txid[0]).join(""), required);
    // The search is by identity, so the result must hold the listed entries themselves and no
    // copies.
    assert.ok(coins.every((entry) => listed.includes(entry)));
  }
});

test("names the first obstacle to a payment", () => {
  // Coins 8 and 9 are left out of this list, so records that spend them stand for payments whose
  // coins no server shows.
  const listed = [..."123"].map((digit) => listedCoin(digit));
  const live = makeRecord("1");
  const liveToB = makeRecord("1", toB);
  const paidInstead = makeRecord("9", { failedAt: NOW, paidInsteadSat: "5000" });
  const repeatable = makeRecord("2", givenUp);
  const repeatableToB = makeRecord("2", { ...refused, ...toB });
  // Its coin 1 is listed, but it becomes unavailable as soon as a live payment in the same case
  // holds it.
  const outOfReach = makeRecord("1", givenUp);
  const gone = makeRecord("8", givenUp);
  const goneToB = makeRecord("8", { ...givenUp, ...toB });

  // The rows put several obstacles together to fix their order: same address, paid instead, coins
  // held, then a coin that can't be shared, and last one that must be. In the fifth case
  // repeatableToB comes first in the list, yet the later outOfReach is named, since no choice of
  // coins could solve that one.
  const cases: {
    name: string;
    records: PendingRecord[];
    /** Left out while no coins have been chosen yet. */
    spends?: string;
    obstacle: ReturnType<typeof planObstacle>;
  }[] = [
    {
      name: "the address before the coins",
      records: [outOfReach, paidInstead, live],
      spends: "1",
      obstacle: { kind: "same-address", record: live },
    },
    {
      name: "an address that was paid by the transaction that ended a payment",
      records: [outOfReach, liveToB, paidInstead],
      spends: "1",
      obstacle: { kind: "paid-instead", record: paidInstead },
    },
    {
      name: "a failed payment that paid nobody",
      records: [makeRecord("9", { failedAt: NOW })],
      spends: "3",
      obstacle: null,
    },
    {
      name: "coins of a payment on its way",
      records: [outOfReach, liveToB],
      spends: "13",
      obstacle: { kind: "coins-held", records: [liveToB] },
    },
    {
      name: "a payment given up, whose coin another one spends",
      records: [repeatableToB, outOfReach, liveToB],
      spends: "3",
      obstacle: { kind: "cannot-share-coin", record: outOfReach, holders: [liveToB] },
    },
    {
      name: "the same before coins are chosen",
      records: [outOfReach, liveToB],
      obstacle: { kind: "cannot-share-coin", record: outOfReach, holders: [liveToB] },
    },
    {
      name: "a payment given up, whose coins no server lists",
      records: [gone],
      spends: "3",
      obstacle: { kind: "cannot-share-coin", record: gone, holders: [] },
    },
    {
      name: "a coin that the payment before it spent",
      records: [afterOneWithCoin2],
      spends: "2",
      obstacle: null,
    },
    { name: "the same to another address", records: [goneToB], spends: "3", obstacle: null },
    {
      name: "coins that leave out one of a payment given up",
      records: [repeatable, repeatableToB],
      spends: "3",
      obstacle: { kind: "must-share-coin", record: repeatable },
    },
    {
      name: "coins that leave out one of a payment to another address",
      records: [repeatableToB],
      spends: "3",
      obstacle: { kind: "must-share-coin", record: repeatableToB },
    },
    {
      name: "a coin in common",
      records: [repeatable, repeatableToB],
      spends: "32",
      obstacle: null,
    },
    { name: "a choice of coins can still share one", records: [repeatable], obstacle: null },
  ];
  for (const { name, records, spends, obstacle } of cases) {
    const inputs = spends && [...spends].map((digit) => coin(digit));
    // The inputs are left out altogether when no coins are chosen. In that state a coin that could
    // still be shared is no obstacle, but one that is out of reach already is.
    const payment = { payScript: script("a"), ...(inputs ? { inputs } : {}) };
    assert.deepEqual(planObstacle(payment, listed, records), obstacle, name);
  }
});
