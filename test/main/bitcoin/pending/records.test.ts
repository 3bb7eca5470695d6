/*
 * Checks how a payment's record is made from a signed transaction, read back from storage and
 * turned into what a page may see. The tests pass plain data through `createRecord`,
 * `sanitizeRecords`, `sanitizeParents`, `publicView` and `historyRows`, and mostly compare whole
 * results, so that an extra field fails as well as a missing one. Stored data is imitated by
 * spreading odd values over a record from `makeRecord`, whose txid and hex belong together. The
 * time is passed in as `NOW`, so a payment's age doesn't depend on the real clock.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import type { AnswerCode, PendingRecord } from "../../../../app/main/bitcoin/model.js";
import { createRecord } from "../../../../app/main/bitcoin/pending/create-record.js";
import { sanitizeParents } from "../../../../app/main/bitcoin/pending/parents.js";
import { sanitizeRecords } from "../../../../app/main/bitcoin/pending/sanitize-records.js";
import { historyRows, publicView } from "../../../../app/main/bitcoin/pending/views.js";
import { planTransaction } from "../../../../app/main/bitcoin/tx/plan.js";
import { buildAndSign } from "../../../../app/main/bitcoin/tx/sign.js";
import { keyOf, makeCoins, networkName, ownAddress } from "../tx/support.js";
import { coin, id, listedCoin, makeHistory, makeRecord, MINUTE_MS, NOW } from "./support.js";

test("a signed payment's record survives being saved and loaded", async () => {
  // The height of 0 makes the second coin unconfirmed. Together they hold 100,000 satoshis: 70,000
  // for the payee, 420 for the fee and 29,580 in change.
  const coins = makeCoins([{}, { height: 0 }]);
  const payee = ownAddress(49, 90);
  const plan = planTransaction({
    utxos: coins,
    targetAddress: payee.address,
    amountSat: 70_000n,
    feeRateSatPerVb: 2,
    changeAddress: ownAddress(84, 0, 1).address,
    networkName,
  });
  const built = await buildAndSign({ plan, networkName, getPrivateKey: keyOf });
  // Both coins' transactions are known here, so it is the coin's height, not a gap in the cache,
  // that keeps the first one out of `parents`.
  const txCache = new Map(
    coins.map(({ txid }, i) => [txid, { inputs: [coin("b", i)], outputs: [] }]),
  );
  const payment = { built, plan, toAddress: payee.address, now: NOW, txCache };
  const record = createRecord({ ...payment, earlier: [] });
  // The hex is blanked on both sides, as `makeRecord` can't produce these signed bytes. The round
  // trip below does compare it.
  assert.deepEqual(
    { ...record, hex: "" },
    {
      ...makeRecord("1"),
      txid: built.txid,
      hex: "",
      inputs: coins.map(({ txid, vout }) => ({ txid, vout })),
      // Only the unconfirmed coin can still disappear.
      parents: [{ txid: coins[1]?.txid, spends: [coin("b", 1)] }],
      payScript: Buffer.from(payee.script).toString("hex"),
      createdAt: NOW,
      toAddress: payee.address,
      amountSat: "70000",
      feeSat: "420",
      changeSat: "29580",
    },
  );
  // Amounts are kept as strings because JSON can't hold a bigint.
  assert.deepEqual(sanitizeRecords(JSON.parse(JSON.stringify([record]))), [record]);

  // It needs all that the wallet's own payment before it needs.
  const parents = [{ txid: id("5"), spends: [coin("6")] }];
  // With the unconfirmed coin's txid, this becomes the payment that the new one spends from. Its
  // own input (5) and the coin behind that (6) end up under one parent, and replace what `txCache`
  // says about the same txid.
  const before = { ...makeRecord("5", { parents }), txid: coins[1]!.txid };
  const next = createRecord({ ...payment, earlier: [before] });
  assert.deepEqual(next.parents, [{ txid: before.txid, spends: [coin("5"), coin("6")] }]);
});

test("a mark that can't be read still counts as a mark", () => {
  // A lost mark would bring a stopped or given-up payment back to life, so an unreadable one
  // becomes 1, an early but valid time. Of these values, only false, null and undefined mean that
  // there is no mark.
  const cases: [stored: unknown, mark: number | null][] = [
    [true, 1],
    [0, 1],
    [-5, 1],
    ["yes", 1],
    [NOW, NOW],
    [false, null],
    [null, null],
    [undefined, null],
  ];
  for (const [stored, mark] of cases) {
    const marks = { stoppedAt: stored, givenUpAt: stored, refusedAt: stored };
    const [record] = sanitizeRecords([{ ...makeRecord("1"), ...marks }]);
    assert.deepEqual([record?.stoppedAt, record?.givenUpAt, record?.refusedAt], [mark, mark, mark]);
  }
});

test("fields written by another version fall back one by one", () => {
  const { txid, hex, inputs, payScript } = makeRecord("1");
  // The inputs and the payee's script come back because they can be read from the hex. The amounts
  // can't be recovered that way here and become "0", and a creation time of 0 makes the payment
  // too old to be resent.
  const [bare] = sanitizeRecords([{ txid, hex }]);
  const empty = { toAddress: "", amountSat: "0", feeSat: "0", changeSat: "0", createdAt: 0 };
  assert.deepEqual(bare, { ...makeRecord("1"), ...empty });

  // The hex wins over stored inputs and scripts. Unlike the marks above, an unreadable `failedAt`
  // or `acceptedAt` is read as null. An unknown `recordsError` still counts as an error, but its
  // text, which may name a folder, is reduced to "write". The payment's own txid is lowercased,
  // while a `conflictTxid` in capitals is dropped.
  const cases: [stored: Record<string, unknown>, read: Partial<PendingRecord>][] = [
    [{ txid: txid.toUpperCase() }, { txid }],
    [
      { inputs: [coin("9")], payScript: "00" },
      { inputs, payScript },
    ],
    [
      { amountSat: "-5", feeSat: "1.5", changeSat: 7 },
      { amountSat: "0", feeSat: "0", changeSat: "7" },
    ],
    [{ createdAt: "soon", failedAt: -1, acceptedAt: true }, { createdAt: 0 }],
    [{ recordsError: "EACCES: /home/me" }, { recordsError: "write" }],
    [{ recordsError: "closed", stoppedWhy: "tired" }, { recordsError: "closed" }],
    [{ lastAnswer: "mempool full" }, { lastAnswer: { refused: true, code: "mempool-full" } }],
    [{ conflictTxid: id("F"), replacedTxid: id("f") }, { replacedTxid: id("f") }],
    [{ paidInsteadSat: "0", hidden: 1 }, {}],
  ];
  for (const [stored, read] of cases) {
    const [record] = sanitizeRecords([{ ...makeRecord("1"), ...stored }]);
    assert.deepEqual(record, { ...makeRecord("1"), ...read });
  }
});

test("drops a record that isn't the payment that it claims to be", () => {
  const record = makeRecord("1");
  const { hex } = makeRecord("2");
  // In turn: no objects, the hex of another payment, a hex that is no transaction, a missing txid,
  // and the same valid record twice, of which one stays.
  const list = [null, 7, { ...record, hex }, { ...record, hex: "00" }, { hex }, record, record];
  assert.deepEqual(sanitizeRecords(list), [record]);
  // Only an array is read as a list, even if an object has the same keys.
  assert.deepEqual(sanitizeRecords({ 0: record }), []);
});

test("keeps only the first of the transactions behind unconfirmed coins", () => {
  // There are 60 parents with 120 coins each, above both limits, and each parent belongs to an
  // input, so that nothing but the limits can shorten the result.
  const inputs = Array.from({ length: 60 }, (_, i) => ({
    txid: i.toString(16).padStart(64, "0"),
    vout: 0,
  }));
  const spends = Array.from({ length: 120 }, (_, vout) => coin("a", vout));
  const parents = sanitizeParents(
    inputs.map(({ txid }) => ({ txid, spends })),
    inputs,
  );
  assert.equal(parents.length, 50);
  assert.equal(parents[0]?.spends.length, 100);

  // An all-zero txid, capitals, a negative or fractional output number and a missing one each rule
  // a coin out.
  const wrongCoins = [null, coin("0"), coin("A"), coin("a", -1), coin("a", 0.5), { txid: id("a") }];
  // A parent without a usable coin doesn't take its txid's place, so the fourth entry is kept
  // although the second has the same txid. The fifth comes too late, and the third belongs to no
  // input of the payment.
  const raw = [
    null,
    { txid: id("1"), spends: wrongCoins },
    { txid: id("2"), spends: [coin("a")] },
    { txid: id("1"), spends: [...wrongCoins, coin("b")] },
    { txid: id("1"), spends: [coin("c")] },
  ];
  assert.deepEqual(sanitizeParents(raw, [coin("1")]), [{ txid: id("1"), spends: [coin("b")] }]);
});

/**
 * What the views know of the wallet: one unspent coin for each digit of `listed`, and a history of
 * the given transactions.
 */
const contents = (listed: string, ...entries: Parameters<typeof makeHistory>[0]) => ({
  utxos: [...listed].map((digit) => listedCoin(digit)),
  ...makeHistory(entries),
});

test("a page gets a payment's status, but nothing that could be broadcast", () => {
  const answer = { refused: false, code: "other" } as const;
  // An accepted payment whose record couldn't be written: its status stays "accepted", while
  // `stoppedBecause` tells that it is no longer resent.
  const record = makeRecord("1", { acceptedAt: NOW, lastAnswer: answer, recordsError: "write" });
  const standing = {
    lastAnswer: {
      refused: false,
      reason: "the server gave a reason this wallet does not recognise",
      advice: "If this goes on, choose another server in Settings.",
    },
    conflictTxid: null,
    replacedTxid: null,
    paidInsteadSat: null,
    taken: true,
    isDropped: false,
    resendUntil: record.createdAt + 30 * MINUTE_MS,
    canGiveUp: false,
    recordsError:
      "its folder may not allow writing, its disk may be full, or another program was using its files",
    stoppedBecause: "records",
    coinsListed: true,
    spentBy: null,
    hidden: false,
  };
  // The comparison is strict, so the hex, inputs, parents or script would fail it if they appeared
  // in the view.
  assert.deepEqual(publicView(record, NOW, new Set(), contents("1")), {
    txid: record.txid,
    status: "accepted",
    toAddress: "bc1qpayee",
    amountSat: "5000",
    feeSat: "200",
    createdAt: record.createdAt,
    ...standing,
  });
  // A history row counts what left the wallet, so its amount is 5,000 plus the fee of 200. Coin 1
  // isn't listed this time, hence `coinsListed` is false.
  assert.deepEqual(historyRows([record], [], NOW, new Set(), contents("2")), [
    {
      txid: record.txid,
      height: 0,
      confirmations: 0,
      amountSat: "5200",
      direction: "out",
      toAddress: "bc1qpayee",
      sendStatus: "accepted",
      ...standing,
      coinsListed: false,
    },
  ]);
  const open = makeRecord("1");
  assert.equal(publicView(open, NOW, new Set()).canGiveUp, true);
  // A txid in the third argument can't be given up, although the record itself would allow it.
  assert.equal(publicView(open, NOW, new Set([open.txid])).canGiveUp, false);
  // Without the wallet's contents it is unknown whether the coins are still there, which null
  // keeps apart from false.
  assert.equal(publicView(open, NOW, new Set()).coinsListed, null);
});

test("a payment is only called dropped while its fee may be the reason, and nothing else spends its coins", () => {
  const dropped = { wasTaken: true, isDropped: true };
  const refusal = (code: AnswerCode) => ({ ...dropped, lastAnswer: { refused: true, code } });
  // The payment spends coins 1 and 2, and both must still be listed: with "1" alone, something
  // else may have spent coin 2. A refusal for a conflict or a payment given up also rules out the
  // fee as the thing to change.
  const cases: [change: Partial<PendingRecord>, listed: string, isDropped: boolean][] = [
    [dropped, "12", true],
    [refusal("fee-too-low"), "12", true],
    [refusal("conflict"), "12", false],
    [dropped, "1", false],
    [{ wasTaken: true }, "12", false],
    [{ ...dropped, givenUpAt: NOW }, "12", false],
  ];
  for (const [change, listed, isDropped] of cases) {
    const view = publicView(makeRecord("12", change), NOW, new Set(), contents(listed));
    assert.equal(view.isDropped, isDropped, JSON.stringify([change, listed]));
  }
});

test("names the transaction that spends a payment's coins, or those behind them", () => {
  // Coin 1 comes from an unconfirmed transaction that spends coin 7. Whoever spends coin 7 instead
  // removes coin 1, and the payment with it.
  const parents = [{ txid: id("1"), spends: [coin("7")] }];
  for (const spent of ["1", "7"]) {
    // It has no confirmations, so a rival is named before it is in a block.
    const rival = { txid: id("f"), confirmations: 0, decoded: { inputs: [coin(spent)] } };
    const view = publicView(makeRecord("1", { parents }), NOW, new Set(), contents("", rival));
    assert.deepEqual([view.coinsListed, view.spentBy], [false, id("f")]);
  }
});

test("adds a row for each payment that the history lacks, newest first", () => {
  // Hiding works for the given-up payment 4, but not for the failed payment 3. Payment 5 was
  // refused and gets no row, and payment 6 is in the history already.
  const records = [
    makeRecord("1", { createdAt: NOW - 5 }),
    makeRecord("2", { createdAt: NOW - 1, givenUpAt: NOW }),
    makeRecord("3", { createdAt: NOW - 1, failedAt: NOW, hidden: true }),
    makeRecord("4", { createdAt: NOW, givenUpAt: NOW, hidden: true }),
    makeRecord("5", { createdAt: NOW, refusedAt: NOW }),
    makeRecord("6", { createdAt: NOW }),
  ];
  const rows = historyRows(records, [{ txid: records[5]!.txid }], NOW, new Set());
  // Payments 2 and 3 are equally old and keep the order of the list; payment 1 is four
  // milliseconds older and comes last.
  assert.deepEqual(
    rows.map(({ txid }) => records.findIndex((record) => record.txid === txid)),
    [1, 2, 0],
  );
  assert.deepEqual(
    rows.map(({ sendStatus }) => sendStatus),
    ["given-up", "failed", "unconfirmed"],
  );
});
