/*
 * Checks which assets an Ethereum swap can be paid in when tokens with familiar symbols are added
 * to the curated list.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import { CURATED_TOKENS } from "../../../../app/contract/ethereum-tokens.js";
import { ethereumPayAssets } from "../../../../app/renderer/lib/swap/pay-assets.js";

test("pays an order in the token that the wallet itself lists, or not at all", () => {
  const listed = CURATED_TOKENS.mainnet;
  const usdt = listed[0]!;
  const pay = (...more: Parameters<typeof ethereumPayAssets>[0]) =>
    ethereumPayAssets([...listed, ...more]).map(({ coin, tokenAddress }) => [coin, tokenAddress]);

  const own = pay();
  assert.deepEqual(own.slice(0, 2), [
    ["ETH", undefined],
    ["USDT", usdt.address],
  ]);
  const other = { ...usdt, address: `0x${"1".repeat(40)}` };
  assert.deepEqual(pay({ ...other, custom: true }), own);
  assert.deepEqual(pay({ ...other, symbol: "eth" }), own);
  const withoutUsdt = own.filter(([coin]) => coin !== "USDT");
  // A second token of the same symbol that isn't marked custom makes the coin ambiguous, so USDT
  // is dropped altogether instead of picking one.
  assert.deepEqual(pay({ ...other, symbol: "Usdt" }), withoutUsdt);
});
