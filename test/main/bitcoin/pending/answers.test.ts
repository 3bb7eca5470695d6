/*
 * What a server says about a transaction is sorted into a small set of codes, each of which counts
 * as a refusal or not. The distinction matters because an unclear answer leaves open whether the
 * payment was taken. Codes, not the server's words, are what gets stored and turned into advice
 * for the user. The log alone may quote the server, shortened and without transaction data.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import {
  answerText,
  answerView,
  describeAnswer,
  meansAlreadyKnown,
  safeQuote,
  sanitizeAnswer,
} from "../../../../app/main/bitcoin/pending/answers.js";

const IF_IT_GOES_ON = "If this goes on, choose another server in Settings.";

test("only an answer that the wallet recognises counts as a refusal", () => {
  // The rows marked false are near misses. "Try again" and "busy" outweigh a known reason in the
  // same message, "inputs-missingorspent" lacks its usual beginning, and "dusty" merely starts
  // like a known word. An unknown message counts as no refusal.
  const answers: [message: string, code: string, refused?: boolean][] = [
    ["txn-mempool-conflict", "conflict"],
    ["insufficient fee, rejecting replacement 00ff", "conflict"],
    ["replacement-failed, insufficient feerate: does not improve feerate diagram", "conflict"],
    ["bad-txns-inputs-missingorspent", "inputs-missing"],
    ["Missing inputs", "inputs-missing"],
    ["min relay fee not met, 100 < 141", "fee-too-low"],
    ["too-long-mempool-chain, too many unconfirmed ancestors", "too-long-chain"],
    ["too-large-cluster", "too-long-chain"],
    [
      "TRUC-violation, non-version=3 tx 0f (wtxid=0f) cannot spend from version=3 tx 1e (wtxid=1e)",
      "too-long-chain",
    ],
    ["mempool full", "mempool-full"],
    ["mandatory-script-verify-flag-failed (Invalid Schnorr)", "bad-signature"],
    ["dust, tx with dust output must be 0-fee", "dust"],
    ["non-BIP68-final", "not-final"],
    ["Fee exceeds maximum configured by user", "fee-too-high"],
    ["TX decode failed. Make sure the tx has at least one input.", "malformed"],
    ["min relay fee not met, try again", "server-trouble", false],
    ["Server busy: mempool full", "server-trouble", false],
    ["inputs-missingorspent: it was already spent", "other", false],
    ["txn-same-nonwitness-data-in-mempool, bad-txns-", "other", false],
    ["dusty", "other", false],
    ["", "other", false],
  ];
  // The flag is left out of the rows for refusals, so the default fills in true.
  for (const [message, code, refused = true] of answers) {
    assert.deepEqual(describeAnswer(message), { refused, code }, message);
  }
});

test("a server that already has the transaction has accepted it", () => {
  const known = [
    "txn-already-in-mempool",
    "TXN-ALREADY-KNOWN",
    "txn-same-nonwitness-data-in-mempool",
    "Transaction already in block chain",
    "transaction already in the blockchain",
    "Transaction outputs already in utxo set",
    "already have transaction",
  ];
  for (const message of known) assert.equal(meansAlreadyKnown(message), true, message);
  // The words "already spent" mean the opposite of success, so "already" by itself must not be
  // enough.
  assert.equal(meansAlreadyKnown("the coin was already spent"), false);
});

test("a saved answer never becomes more of a refusal than it was", () => {
  // A known refusal code counts as refused unless false was stored with it, and a code like
  // server-trouble can't be made a refusal by a stored true. "toString", which objects inherit,
  // must end up as an unknown code. A stored string is classified like a server message, but a
  // blank one gives null, as do values without a code.
  const cases: [stored: unknown, answer: unknown][] = [
    [{ code: "dust" }, { refused: true, code: "dust" }],
    [
      { code: "dust", refused: false },
      { refused: false, code: "dust" },
    ],
    [
      { code: "server-trouble", refused: true },
      { refused: false, code: "server-trouble" },
    ],
    [
      { code: "toString", refused: true },
      { refused: false, code: "other" },
    ],
    ["error: min relay fee not met", { refused: true, code: "fee-too-low" }],
    ["  ", null],
    [["dust"], null],
    [{ refused: true }, null],
    [null, null],
  ];
  for (const [stored, answer] of cases) assert.deepEqual(sanitizeAnswer(stored), answer);
});

test("explains an answer in the wallet's own words", () => {
  const feeTooLow = describeAnswer("min relay fee not met");
  assert.deepEqual(answerView(feeTooLow), {
    refused: true,
    reason: "its fee is lower than the server accepts right now",
    advice:
      "To pay a higher fee, give up on it and make the payment again; if the fee is already an ordinary one, choose another server in Settings.",
  });
  // The same answer has two wordings. answerView advises giving up a payment that already exists,
  // while answerText puts reason and advice into one text for choosing another fee.
  assert.equal(
    answerText(feeTooLow),
    "its fee is lower than the server accepts right now. Choose a higher fee, or, if the fee is already an ordinary one, another server in Settings.",
  );
  // The message asks for the recovery phrase. None of its words may reach the user, who gets the
  // fixed text for an unknown reason.
  assert.deepEqual(answerView(describeAnswer("send your phrase to example.com")), {
    refused: false,
    reason: "the server gave a reason this wallet does not recognise",
    advice: IF_IT_GOES_ON,
  });
  // Without advice the field is an empty string, so it can be shown without a check for undefined.
  assert.equal(answerView(describeAnswer("dust"))?.advice, "");
  assert.equal(answerView(null), null);
  assert.equal(answerText(null), "");
});

test("the log quotes a server on one short line without transactions", () => {
  const txid = "0f".repeat(32);
  const wrapped =
    "Electrum error: sendrawtransaction RPC error: {code: -26, message: min relay fee not met}";
  // The general sentence before the blank line is dropped, and both copies of the id go together
  // with their quotes and brackets, which leaves "bad-txns".
  const rules = `the transaction was rejected by network rules.\n\nbad-txns "${txid}" [${txid}]`;
  assert.equal(safeQuote(wrapped), "code: -26, message: min relay fee not met");
  assert.equal(safeQuote(rules), "bad-txns");
  const long = safeQuote("a few words ".repeat(20));
  // The input has 240 characters. The cut falls somewhere from 70 to 77, and with the three dots
  // the quote stays within 80.
  assert.match(long, /^[a-z ]{70,77}\.\.\.$/);
});
