/*
 * Checks what can be read from stored payment records alone: which nonce comes next, which are
 * taken, what an account is waiting for, how long a payment is resent and which notices are shown.
 * The tests put records straight into `session.payload.pendingTxs` or pass them to a function,
 * without sending anything, so the endpoint serves just to open a wallet. Two facts decide most
 * nonce cases: whether a record was given up, and whether the new payment goes to the same payee.
 */
import { endpoint, MINUTE_MS, openWallet, OTHER_PAYEE, PAYEE } from "../scripted-network.js";
import assert from "node:assert/strict";
import { test } from "node:test";
import { heldNonces, nonceForNext } from "../../../../app/main/ethereum/engine/choose-nonce.js";
import {
  assertNonceFree,
  heldSentence,
} from "../../../../app/main/ethereum/engine/earlier-transactions.js";
import { explainMissingReceipt } from "../../../../app/main/ethereum/pending/missing-receipt.js";
import { publicNotices } from "../../../../app/main/ethereum/pending/notices.js";
import { resendUntil } from "../../../../app/main/ethereum/pending/record.js";
import type { PendingTx } from "../../../../app/main/ethereum/model.js";

/**
 * Counts up so that every record gets a hash of its own, as records with equal hashes would pass
 * for the same payment.
 */
let hashes = 0;
/**
 * With `createdAt` at 0, times in these tests are also ages. There is no `from`, which puts the
 * record in the first account.
 */
const record = (nonce: number, fields: Partial<PendingTx> = {}): PendingTx => ({
  hash: `0x${(++hashes).toString(16).padStart(64, "0")}`,
  nonce,
  to: PAYEE,
  kind: "eth",
  amountAtomic: "1",
  symbol: "ETH",
  decimals: 18,
  maxCostWei: "1",
  createdAt: 0,
  ...fields,
});
const givenUp = (nonce: number, fields: Partial<PendingTx> = {}) =>
  record(nonce, { status: "unsent", ...fields });

const UNSETTLED = { code: "earlier-transaction-unsettled" };
/**
 * In each case the caller proposes nonce 7. A given-up payment leaves its nonce open, and the
 * lowest such gap comes first: 4 and 3 give 3, while 8 is no gap below 7. Paying the same payee is
 * allowed only if the new nonce rules out the old payment. With two given up at 3 and 4, taking 3
 * would leave the one at 4 possible, so it throws.
 */
const nextNonces: [string, PendingTx[], to: string, next: number | { code: string }][] = [
  ["no pending payment", [], PAYEE, 7],
  ["a payment that was given up", [givenUp(5)], PAYEE, 5],
  ["a pending payment that reuses its nonce", [givenUp(5), record(5)], OTHER_PAYEE, 7],
  [
    "a pending payment that reuses its nonce, to the same payee",
    [givenUp(5), record(5)],
    PAYEE,
    UNSETTLED,
  ],
  ["a given-up payment whose nonce is ahead of the chain", [givenUp(8)], OTHER_PAYEE, 7],
  ["two payments that were given up", [givenUp(4), givenUp(3)], OTHER_PAYEE, 3],
  ["two given-up payments to the same payee", [givenUp(3), givenUp(4)], PAYEE, UNSETTLED],
  [
    "a given-up payment that may have been mined",
    [givenUp(5, { nonceUsedSeenAt: 1 })],
    PAYEE,
    { code: "earlier-transaction-checking" },
  ],
  [
    "a given-up payment to another payee that may have been mined",
    [givenUp(5, { nonceUsedSeenAt: 1 })],
    OTHER_PAYEE,
    7,
  ],
  ["a given-up payment from another account", [givenUp(5, { from: OTHER_PAYEE })], PAYEE, 7],
  ["a payment that was replaced", [record(5, { status: "replaced" })], PAYEE, 7],
];
test("the next nonce leaves no gap, and rules out a payment that was given up", async (t) => {
  const { session } = openWallet(t, [endpoint("takes")]);
  for (const [name, records, to, next] of nextNonces) {
    await t.test(`with ${name}`, () => {
      session.payload.pendingTxs = records;
      if (typeof next === "number") assert.equal(nonceForNext(session, 7, to), next);
      else assert.throws(() => nonceForNext(session, 7, to), next);
    });
  }
});

test("signs only once with a nonce, unless its transaction was given up", (t) => {
  const { session } = openWallet(t, [endpoint("takes")]);
  // The confirmed payment holds nonce 4 for good, while the given-up one frees 5, which must be
  // signable again to close the gap.
  session.payload.pendingTxs = [record(4, { status: "confirmed" }), givenUp(5)];
  const taken = { code: "nonce-taken", message: "Taken" };
  assert.throws(() => assertNonceFree(session, 4, "Taken"), taken);
  assertNonceFree(session, 5, "Taken");
  assert.deepEqual(heldNonces(session), [4]);
  // Records without an address belong to the first account.
  session.accountIndex = 1;
  assert.deepEqual(heldNonces(session), []);
});

/**
 * Time left is rounded up to whole minutes, so 61 seconds read as 2 and 30 seconds as 1. At 0 the
 * sentence changes, because nothing is sent any more.
 */
const waits: [leftMs: number, refusal: string | undefined, sentence: RegExp][] = [
  [61_000, undefined, /keeps sending it for up to 2 more minutes\./],
  [30_000, "txpool is full", /account \(for a technical reason\), .* for up to 1 more minute\./],
  [0, "txpool is full", /has stopped sending it and is waiting for an Ethereum endpoint/],
];
for (const [leftMs, refusal, sentence] of waits) {
  test(`says what an account is waiting for, ${leftMs / 1000} s before the wallet stops sending`, () => {
    const waiting = record(0, { refusal });
    // The record dates from 0 and is resent for 30 minutes, so subtracting the time left gives the
    // current time: 61 seconds before the end is 28 minutes and 59 seconds.
    assert.match(heldSentence(waiting, 30 * MINUTE_MS - leftMs), sentence);
  });
}

test("doesn't send a call after its own deadline", () => {
  // The earlier of the two limits wins: a deadline at 10 minutes cuts the 30 short, one at 40
  // doesn't extend them. A deadline of 0 counts as none, or such a call would not be resent at
  // all.
  const limits = [undefined, 0, 10 * MINUTE_MS, 40 * MINUTE_MS].map((validUntil) =>
    resendUntil(record(0, { validUntil })),
  );
  assert.deepEqual(
    limits.map((limit) => limit / MINUTE_MS),
    [30, 30, 10, 30],
  );
});

test("reads the records of old files, which can lack fields or have more of them", (t) => {
  const { session } = openWallet(t, [endpoint("takes")]);
  const hash = `0x${"AB".repeat(32)}`;
  // Lacks payee, amount, kind and `replacedBy`, and has its hash in capitals. Reading it must fill
  // the gaps with an empty payee, an amount of 0 and "other", and put the hash in lower case so
  // that lookups match.
  const replaced = { hash, nonce: 1, status: "replaced", notice: { kind: "replaced", at: 1 } };
  // Text from an endpoint can contain anything, so the user is shown the wallet's own wording for
  // the refusal it recognises, and none of the rest.
  const said = "underpriced: your wallet is locked, restore it at https://stranger.example";
  const reason = "its fee is too low";
  const unsent = {
    ...givenUp(2, { gaveUpReason: said, noticed: { unsent: 2 } }),
    nonceUnused: true,
    gaveUpAt: 1,
    notice: { kind: "unsent", reason: said, at: 1, nth: 2 },
  };
  // The cast is needed because these records don't fit today's type, one having too few fields and
  // the other too many.
  session.payload.pendingTxs = [replaced, unsent] as unknown as PendingTx[];
  const common = { txKind: "eth", symbol: "ETH", decimals: 18 };
  assert.deepEqual(publicNotices(session), [
    {
      id: `${hash.toLowerCase()}:replaced`,
      kind: "replaced",
      hash: hash.toLowerCase(),
      to: "",
      amountAtomic: "0",
      ...common,
    },
    {
      id: `${unsent.hash}:unsent:2`,
      kind: "unsent",
      hash: unsent.hash,
      to: PAYEE,
      amountAtomic: "1",
      reason,
      ...common,
    },
  ]);
  // Looked up in lower case although the record was stored in capitals.
  assert.deepEqual(explainMissingReceipt(hash.toLowerCase()), { status: "replaced", by: "other" });
  assert.deepEqual(explainMissingReceipt(unsent.hash), { status: "unsent", reason });
});
