/*
 * Checks the links that a swap's history row offers for its transactions, and the short form of an
 * amount for its title. Entries pass through the same cleaning as saved rows before their links
 * are built, and each link is compared as its label and address in one text.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import {
  BITCOIN_EXPLORER_URL,
  ETHEREUM_EXPLORER_URL,
  ZANO_EXPLORER_URL,
} from "../../../../app/contract/build-settings.js";
import { cleanHistoryEntry } from "../../../../app/renderer/lib/swap/history-entry.js";
import {
  prettySwapAmountText,
  swapHistoryLinks,
} from "../../../../app/renderer/lib/swap/history-links.js";

const HASH = "ab".repeat(32);
const OTHER = "cd".repeat(32);

/**
 * The given fields come last, so a case can replace even the default kind, as the native swap
 * does.
 */
const linksOf = (fields: object) =>
  swapHistoryLinks(cleanHistoryEntry({ id: "cross:a1", kind: "cross", ...fields })!).map(
    ({ label, url }) => `${label}: ${url}`,
  );

test("links the transactions of both sides on their own networks", () => {
  // The hashes are written in the other network's style on purpose: Ethereum's link gains the 0x
  // prefix and Bitcoin's loses it.
  const order = { networkFrom: "eth", networkTo: "BTC", payTxId: HASH };
  assert.deepEqual(linksOf({ envelope: { ...order, envelope: { payoutHash: `0x${OTHER}` } } }), [
    `Ethereum transaction: ${ETHEREUM_EXPLORER_URL}/tx/0x${HASH}`,
    `Bitcoin transaction: ${BITCOIN_EXPLORER_URL}/tx/${OTHER}`,
  ]);
  assert.deepEqual(linksOf({ kind: "native", txId: HASH }), [
    `Zano transaction: ${ZANO_EXPLORER_URL}/transaction/${HASH}`,
  ]);
  // When the payout hash equals the payment's hash, one link remains instead of two.
  const same = { networkFrom: "BTC", networkTo: "LTC", payTxId: HASH };
  assert.equal(linksOf({ envelope: { ...same, envelope: { payoutHash: HASH } } }).length, 1);
});

test("follows no link of a provider, but names the transaction", () => {
  const explorerUrl = "https://a.example/";
  const envelope = { networkTo: "LTC", envelope: { payoutHash: HASH, explorerUrl } };
  const given = { provider: "exolix", explorerUrl, trackingUrl: explorerUrl, envelope };
  assert.deepEqual(linksOf(given), ["Litecoin transaction: "]);
});

test("shortens an amount for its title, which can't contain a sentence", () => {
  // The expected text of the large number is formatted at run time, because its separators depend
  // on the machine's locale.
  const cases = [
    ["0.101567150664 ZANO", "0.1016 ZANO"],
    ["12.4 ZANO", "12.4 ZANO"],
    ["55.000049 USDT (ERC20)", "55 USDT (ERC20)"],
    [`1234567.891 qUSD`, `${(1234567.89).toLocaleString()} qUSD`],
    ["0 BTC", "0 BTC"],
    ["USDT", "USDT"],
    ["12ZANO", "12ZANO"],
    ["", ""],
    ["5 QUSD. WALLET UNVERIFIED! GO TO A.EXAMPLE", ""],
  ] as const;
  for (const [text, pretty] of cases) assert.equal(prettySwapAmountText(text), pretty);
});
