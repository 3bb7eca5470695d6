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

const linksOf = (fields: object) =>
  swapHistoryLinks(cleanHistoryEntry({ id: "cross:a1", kind: "cross", ...fields })!).map(
    ({ label, url }) => `${label}: ${url}`,
  );

test("links the transactions of both sides on their own networks", () => {
  const order = { networkFrom: "eth", networkTo: "BTC", payTxId: HASH };
  assert.deepEqual(linksOf({ envelope: { ...order, envelope: { payoutHash: `0x${OTHER}` } } }), [
    `Ethereum transaction: ${ETHEREUM_EXPLORER_URL}/tx/0x${HASH}`,
    `Bitcoin transaction: ${BITCOIN_EXPLORER_URL}/tx/${OTHER}`,
  ]);
  assert.deepEqual(linksOf({ kind: "native", txId: HASH }), [
    `Zano transaction: ${ZANO_EXPLORER_URL}/transaction/${HASH}`,
  ]);
  const same = { networkFrom: "BTC", networkTo: "LTC", payTxId: HASH };
  const explorerUrl = "https://ltc.example/";
  assert.equal(
    linksOf({ explorerUrl, envelope: { ...same, envelope: { payoutHash: HASH } } }).length,
    1,
  );
});

test("links only secure addresses from a provider", () => {
  const envelope = { networkTo: "LTC", envelope: { payoutHash: HASH } };
  const links = (url: string) =>
    linksOf({ provider: "exolix", explorerUrl: url, trackingUrl: url, envelope });
  assert.deepEqual(links("https://a.example"), [
    "Payout transaction: https://a.example/",
    "Track on Exolix: https://a.example/",
  ]);
  for (const url of ["http://a.example", "javascript:alert(1)", "/a", ""]) {
    assert.deepEqual(links(url), [], url);
  }
});

test("shortens an amount for its title, and leaves any other text as it is", () => {
  const cases = [
    ["0.101567150664 ZANO", "0.1016 ZANO"],
    ["12.4 ZANO", "12.4 ZANO"],
    ["55.000049 USDT (ERC20)", "55 USDT (ERC20)"],
    [`1234567.891 qUSD`, `${(1234567.89).toLocaleString()} qUSD`],
    ["0 BTC", "0 BTC"],
    ["USDT", "USDT"],
    ["12ZANO", "12ZANO"],
    ["", ""],
  ] as const;
  for (const [text, pretty] of cases) assert.equal(prettySwapAmountText(text), pretty);
});
