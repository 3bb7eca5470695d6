/*
 * Checks with small tables of invented transactions which of several rivals for a coin is dropped
 * from the history, and which earlier versions of a listed payment are found. A transaction goes
 * by one digit, which id turns into its transaction id and coin into an outpoint that it or
 * another one spends. The first test passes a history and a map with the same transactions; in the
 * second, only one of the two cached transactions is in the history.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import type { DecodedTx, HistoryItem, Outpoint } from "../../../../app/main/bitcoin/model.js";
import { NO_COIN_TXID } from "../../../../app/main/bitcoin/raw-transaction.js";
import { findEarlierVersions, findReplaced } from "../../../../app/main/bitcoin/sync/replaced.js";
import { coin, id } from "../pending/support.js";

/**
 * The input of every block reward names this same outpoint, so two rewards that share it are not
 * rivals.
 */
const reward: Outpoint = { txid: NO_COIN_TXID, vout: 0xffffffff };

test("only one of the transactions that spend the same coin is true", () => {
  // A height that is left out becomes 0, which means unconfirmed.
  type Listed = { digit: string; spends: Outpoint[]; deltaSat: bigint; height?: number };
  const paid = { digit: "a", spends: [coin("1")], deltaSat: -500n };
  // In the fourth case, b beats a on coin 1, then c falls because it spends an output of a, and d
  // because it spends one of c. They are listed in the opposite order, so one pass from the top
  // isn't enough. In the last case, a loses to b, so its claim to coin 2 no longer counts against
  // c.
  const cases: { name: string; listed: Listed[]; replaced: string }[] = [
    {
      name: "nothing in common but the first input of every block",
      listed: [
        { digit: "a", spends: [reward], deltaSat: 9n, height: 5 },
        { digit: "b", spends: [reward], deltaSat: 9n, height: 6 },
      ],
      replaced: "",
    },
    {
      name: "the replacement pays a higher fee",
      listed: [paid, { digit: "b", spends: [coin("1")], deltaSat: -600n }],
      replaced: "a",
    },
    {
      name: "a block has decided",
      listed: [{ digit: "b", spends: [coin("1")], deltaSat: 70n, height: 5 }, paid],
      replaced: "a",
    },
    {
      name: "payments with the change of the one that was replaced",
      listed: [
        { digit: "d", spends: [coin("c")], deltaSat: -5n },
        { digit: "c", spends: [coin("a", 1), coin("9")], deltaSat: -5n },
        paid,
        { digit: "b", spends: [coin("1"), coin("2")], deltaSat: -600n },
      ],
      replaced: "acd",
    },
    {
      name: "one that lost its rival stays",
      listed: [
        { digit: "a", spends: [coin("1"), coin("2")], deltaSat: -500n },
        { digit: "b", spends: [coin("1")], deltaSat: -600n },
        { digit: "c", spends: [coin("2")], deltaSat: -5n },
      ],
      replaced: "a",
    },
  ];
  for (const { name, listed, replaced } of cases) {
    // Confirmations and direction are the same in every row, even for an income, so they can't
    // explain a difference between the cases.
    const history = listed.map(({ digit, deltaSat, height = 0 }): HistoryItem => {
      return { txid: id(digit), height, confirmations: 0, deltaSat, direction: "out" };
    });
    const transactions = new Map(
      listed.map(({ digit, spends, height = 0 }) => [
        id(digit),
        { inputs: spends, outputs: [], height },
      ]),
    );
    // The first character of a transaction id is its digit again. Sorting makes the order in which
    // they were found irrelevant.
    const found = [...findReplaced(history, transactions)].map((txid) => txid[0]);
    assert.equal(found.sort().join(""), replaced, name);
  }
});

test("finds the earlier versions of a payment, but nothing else that its coins were to pay", () => {
  const pays = (scriptHex: string, ...inputs: Outpoint[]): DecodedTx => ({
    inputs,
    outputs: [{ scriptHex, valueSat: 5n }],
  });
  const listed = { height: 0, confirmations: 0, deltaSat: 5n };
  const income: HistoryItem = { ...listed, txid: id("b"), direction: "in" };
  const payment: HistoryItem = { ...income, direction: "out", paidScript: "aa" };
  const latest = pays("aa", coin("1"), coin("2"));
  // The item is always b, with the third column as its transaction, and the fourth is a. An income
  // needs only a shared coin, here 2, whereas a payment also needs its paidScript "aa" among the
  // outputs of a.
  const cases: [name: string, item: HistoryItem, DecodedTx, other: DecodedTx, found: boolean][] = [
    ["an income", income, latest, pays("bb", coin("2")), true],
    ["an income from other coins", income, latest, pays("aa", coin("3")), false],
    ["a reward", income, pays("aa", reward), pays("aa", reward), false],
    ["a payment", payment, latest, pays("aa", coin("1")), true],
    ["a payment to somebody else", payment, latest, pays("bb", coin("1")), false],
  ];
  for (const [name, item, now, earlier, isFound] of cases) {
    const txCache = new Map([
      [id("a"), earlier],
      [id("b"), now],
    ]);
    // Without an earlier version, the item has no key in the result, not even one with an empty
    // list.
    const found = findEarlierVersions([item], txCache);
    assert.deepEqual([...found], isFound ? [[id("b"), [id("a")]]] : [], name);
  }
});
