/*
 * A pending payment is looked up in the wallet's history to see whether it went through, was
 * displaced by another transaction on the same coins, or lost a transaction that it builds on. The
 * history gives ids and confirmations, and the cache gives the decoded inputs and outputs by id,
 * so most findings need both. An entry that isn't decoded must be passed over. Displaced payments
 * are final just when the other transaction is confirmed.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import type { DecodedTx } from "../../../../app/main/bitcoin/model.js";
import {
  findConfirmedConflict,
  findPayment,
  findReplacedParent,
  findSpender,
  paidByRival,
} from "../../../../app/main/bitcoin/pending/history.js";
import { coin, id, makeHistory, makeRecord, script } from "./support.js";

const record = makeRecord("12");
const other = id("f");
/** The record's own outputs, and its inputs in reverse order. */
const same: DecodedTx = {
  inputs: [coin("2"), coin("1")],
  outputs: [
    { scriptHex: script("a"), valueSat: 5_000n },
    { scriptHex: script("c"), valueSat: 4_800n },
  ],
};
const [payee, change] = same.outputs as [DecodedTx["outputs"][0], DecodedTx["outputs"][0]];

test("a payment is found by its id, and is no conflict of itself", () => {
  const { history, txCache } = makeHistory([{ txid: record.txid, decoded: same }]);
  // The cache is empty here, so the id alone has to be enough.
  assert.equal(findPayment(record, history, new Map()), history[0]);
  assert.equal(findSpender(record, history, txCache), null);
});

test("only another payment on the same coins is a conflict", () => {
  // The order of inputs doesn't matter, as the first row shows, but that of outputs does. "One
  // coin twice" has the right number of inputs and no foreign coin, so comparing counts and
  // membership alone would take it for the same payment.
  const cases: [name: string, decoded: DecodedTx, verdict: "same" | "conflict" | "unrelated"][] = [
    ["the same payment under another id", same, "same"],
    ["another amount", { ...same, outputs: [{ ...payee, valueSat: 1n }, change] }, "conflict"],
    ["another payee", { ...same, outputs: [{ ...payee, scriptHex: "00" }, change] }, "conflict"],
    ["outputs the other way round", { ...same, outputs: [change, payee] }, "conflict"],
    ["one output more", { ...same, outputs: [payee, change, change] }, "conflict"],
    ["one coin less", { ...same, inputs: [coin("1")] }, "conflict"],
    ["one coin twice", { ...same, inputs: [coin("1"), coin("1")] }, "conflict"],
    ["other coins", { ...same, inputs: [coin("3"), coin("1", 1)] }, "unrelated"],
  ];
  for (const [name, decoded, verdict] of cases) {
    // This entry has no decoded transaction, and the search has to go on to the next one.
    const entries = [{ txid: id("e") }];
    const { history, txCache } = makeHistory([...entries, { txid: other, decoded }]);
    // Each row's verdict belongs to one kind of finder; the others must return null for it.
    const found = (is: string) => (verdict === is ? other : null);
    assert.equal(findPayment(record, history, txCache)?.txid ?? null, found("same"), name);
    assert.equal(findConfirmedConflict(record, history, txCache), found("conflict"), name);
    assert.equal(findSpender(record, history, txCache), found("conflict"), name);
    // Without confirmations the conflict may still disappear, so findConfirmedConflict stays
    // silent while findSpender goes on reporting it.
    const unconfirmed = history.map((entry) => ({ ...entry, confirmations: 0 }));
    assert.equal(findConfirmedConflict(record, unconfirmed, txCache), null, name);
    assert.equal(findSpender(record, unconfirmed, txCache), found("conflict"), name);
  }
});

test("a payment ends when the transaction behind one of its coins was replaced", () => {
  const parents = [
    { txid: id("1"), spends: [coin("7"), coin("8")] },
    { txid: id("2"), spends: [coin("9")] },
  ];
  const waiting = { ...record, parents };
  // It spends coin 8 of the first parent and coin 9 of the second, so it rules out both.
  const replacing = { txid: other, decoded: { inputs: [coin("8"), coin("9")] } };
  const verdict = (...entries: Parameters<typeof makeHistory>[0]) => {
    const { history, txCache } = makeHistory(entries);
    return findReplacedParent(waiting, history, txCache);
  };
  assert.deepEqual(verdict(replacing), { txid: other, parent: id("1") });
  // A parent that is in the history itself wasn't replaced, so the second one is named here, and
  // none when both are present.
  assert.deepEqual(verdict(replacing, { txid: id("1") }), { txid: other, parent: id("2") });
  assert.equal(verdict(replacing, { txid: id("1") }, { txid: id("2") }), null);
  assert.equal(verdict({ ...replacing, confirmations: 0 }), null);
  assert.equal(verdict({ ...replacing, txid: record.txid }), null);
  // The payment before the parent, whose change the parent spends.
  waiting.parents[0]!.spends.push(coin(other[0]!));
  // The first parent now spends an output of the transaction in question, which is therefore its
  // ancestor and no rival. That leaves the second parent. The change to the shared record is why
  // this check comes last.
  assert.deepEqual(verdict(replacing), { txid: other, parent: id("2") });
});

test("adds up what a conflicting payment sent to the same address", () => {
  const outputs = [payee, change, { ...payee, valueSat: 70n }];
  const { txCache } = makeHistory([{ txid: other, decoded: { outputs } }]);
  // Both outputs to the payee count, 5,000 + 70, and the change to another script doesn't.
  assert.equal(paidByRival(record, other, txCache), 5_070n);
  assert.equal(paidByRival({ ...record, payScript: script("d") }, other, txCache), 0n);
  // A transaction that isn't in the cache gives zero and no exception.
  assert.equal(paidByRival(record, id("e"), txCache), 0n);
});
