/*
 * Checks the list of assets a user can swap: pictures, decimals, the pairs that can be selected,
 * the stablecoin filter and the tokens the bridge adds while the program runs. The added tokens
 * live in module state shared by all tests here, so the last test, which fills that list, also
 * ends by emptying it.
 */
import assert from "node:assert/strict";
import { existsSync } from "node:fs";
import { test } from "node:test";
import {
  externalAssets,
  findCuratedAsset,
  isNativePair,
  isPairSelectable,
  PICKER_CHIPS,
} from "../../../../app/renderer/lib/swap/asset-catalogue.js";
import { findDecimals } from "../../../../app/renderer/lib/swap/asset-decimals.js";
import { loadBridgePayoutAssets } from "../../../../app/renderer/lib/swap/providers.js";
import {
  CURATED_EXTERNAL_ASSETS,
  NATIVE_ZANO_ASSETS,
  PINNED_ZANO_ASSETS,
  type SwapAsset,
} from "../../../../app/renderer/lib/swap/swap-assets.js";

/**
 * Turns a list into one line of text, so a failed comparison names the assets concerned, and order
 * counts too.
 */
const names = (assets: readonly SwapAsset[]) =>
  assets.map(({ ticker, network }) => `${ticker} ${network}`).join(", ");
const filterBy = (chip: string, assets: readonly SwapAsset[]) =>
  names(assets.filter(PICKER_CHIPS.find(({ id }) => id === chip)!.matches));
/**
 * Falls back to the native Zano assets when the default search finds nothing.
 */
const find = (coin: string, network: string) =>
  findCuratedAsset(coin, network) ?? findCuratedAsset(coin, network, NATIVE_ZANO_ASSETS);

/**
 * `coin` is in capitals while `ticker` keeps its spelling, so "Wbtc" and "WBTC" are the same coin
 * with different tickers.
 */
const token = (ticker: string, name = ticker) => ({
  coin: ticker.toUpperCase(),
  network: "ETH",
  ticker,
  name,
  decimals: 18,
  address: "0x00",
  networkLabel: "ERC20",
  icon: "",
});

test("the application includes every picture of the catalogue", () => {
  const pictures = [...NATIVE_ZANO_ASSETS, ...CURATED_EXTERNAL_ASSETS]
    .map(({ icon }) => icon)
    .filter((url) => url !== undefined);
  // The path is relative to the working directory, so the tests have to be started from the
  // project's root.
  const missing = pictures.filter((url) => !existsSync(`app/renderer/zano/${url}`));
  assert.deepEqual(missing, []);
});

test("knows how exactly each asset of the catalogue can be paid", () => {
  const assets = [...NATIVE_ZANO_ASSETS, ...CURATED_EXTERNAL_ASSETS];
  assert.equal(names(assets.filter((asset) => findDecimals(asset) === undefined)), "");
  // The same ticker can differ by network: USDT has 6 decimals on ETH and 18 on BSC. Using the
  // wrong one would change a payment by a factor of 10^12.
  assert.deepEqual(
    [findDecimals(find("usdt", "eth")!), findDecimals(find("usdt", "bsc")!)],
    [6, 18],
  );
});

test("a pair can be selected if a provider can swap it", () => {
  const cases = [
    ["QUSD:ZANO", "QUSD:ZANO", false],
    ["BTCX:ZANO", "USDT:ETH", false],
    ["USDT:ETH", "BTCX:ZANO", false],
    ["QUSD:ZANO", "NONE:ETH", false],
    ["BTCX:ZANO", "ZANO:ZANO", true],
    ["BTCX:ZANO", "ETHX:ZANO", true],
    ["QUSD:ZANO", "BTC:BTC", true],
    ["USDT:ETH", "USDT:TRX", true],
  ] as const;
  for (const [from, to, isSelectable] of cases) {
    // The `!` below only satisfies the type checker. "NONE:ETH" is there for a key outside the
    // catalogue, and such a pair must not be selectable.
    const [a, b] = [from, to].map((key) => find(...(key.split(":") as [string, string])));
    assert.equal(isPairSelectable(a!, b!), isSelectable, `${from} to ${to}`);
  }
  assert.equal(isNativePair(find("zano", "zano")!, find("btcx", "zano")!), true);
  assert.equal(isNativePair(find("qusd", "zano")!, find("usdt", "eth")!), false);
  assert.equal(names(PINNED_ZANO_ASSETS), "ZANO ZANO, qUSD ZANO");
});

test("tells stablecoins from other coins", () => {
  // WM and WMT differ by one letter, and only the first is a stablecoin, so a match on the
  // beginning of the ticker would be too loose. RLX is recognised by its name, as its ticker says
  // nothing about dollars.
  const tokens = [token("EURC"), token("USDe"), token("WM"), token("RLX", "Ripple USD")];
  const assets = [...NATIVE_ZANO_ASSETS, ...CURATED_EXTERNAL_ASSETS, ...tokens, token("WMT")];
  assert.equal(
    filterBy("stable", assets),
    "qUSD ZANO, USDT ETH, USDT TRX, USDT BSC, USDC ETH, USDC SOL, DAI ETH, EURC ETH, USDe ETH, WM ETH, RLX ETH",
  );
  assert.equal(filterBy("trx", assets), "USDT TRX, TRX TRX");
});

test("adds the bridge's tokens to the catalogue without replacing its own entries", async (t) => {
  t.mock.method(console, "info", () => {});
  t.mock.method(console, "warn", () => {});
  let asked = 0;
  const answerWith = (assets: object[] | null) => {
    const swap2BridgeAssets = async () => {
      asked += 1;
      return assets ? { ok: true, data: { assets } } : { ok: false, error: "away" };
    };
    Object.assign(globalThis, { zano: { swap2BridgeAssets } });
  };
  // USDC on ETH is already in the catalogue, so it is skipped. The other two are one coin, and the
  // first spelling wins.
  answerWith([token("USDC"), token("Wbtc"), token("WBTC")]);
  // Two calls at once share a single request, hence the count of 1.
  const [one, other] = await Promise.all([loadBridgePayoutAssets(), loadBridgePayoutAssets()]);
  assert.deepEqual([names(one), names(other), asked], ["Wbtc ETH", "Wbtc ETH", 1]);
  assert.equal(find("wbtc", "eth")?.ticker, "Wbtc");

  // A failed request yields no new tokens but leaves the earlier one in the catalogue, so it stays
  // one longer than the curated list.
  answerWith(null);
  assert.deepEqual(await loadBridgePayoutAssets(), []);
  assert.equal(externalAssets().length, CURATED_EXTERNAL_ASSETS.length + 1);

  // A successful empty answer, unlike a failure, does replace the tokens added before.
  answerWith([]);
  await loadBridgePayoutAssets();
  assert.deepEqual(externalAssets(), CURATED_EXTERNAL_ASSETS);
});
