import assert from "node:assert/strict";
import { beforeEach, test } from "node:test";
import type * as Prices from "../../../../app/renderer/lib/swap/prices.js";

const MINUTE_MS = 60_000;
const storage = new Map<string, string>();
let market: Record<string, number> = {};
/** The second source's price. */
let otherUsd: number | null = null;
let asked: string[] = [];
let pages = 0;

Object.assign(globalThis, {
  localStorage: {
    getItem: (key: string) => storage.get(key) ?? null,
    setItem: (key: string, text: string) => storage.set(key, text),
  },
  zano: {
    priceMarket: async () => otherUsd && { usd: otherUsd, fetchedAt: Date.now() },
    async priceTickers(tickers: string[]) {
      asked.push(tickers.join(" "));
      if (!Object.keys(market).length) throw new Error("away");
      const known = tickers.filter((ticker) => market[ticker]);
      const prices = known.map((name) => [name, { usd: market[name], fetchedAt: Date.now() }]);
      return { prices: Object.fromEntries(prices) as object, stale: false };
    },
  },
});
beforeEach(() => {
  storage.clear();
  asked = [];
});

/** A fresh copy of the module, as in a newly loaded page. */
const openPage = () =>
  import(`../../../../app/renderer/lib/swap/prices.js?${++pages}`) as Promise<typeof Prices>;

test("requests a price once a minute, and a missing one every time", async (t) => {
  t.mock.timers.enable({ apis: ["Date"], now: 100 * MINUTE_MS });
  market = { BTC: 90_000 };
  const { ensureSwapPrices, swapPriceUsd } = await openPage();
  assert.equal(await ensureSwapPrices(["qUSD"]), false);
  assert.equal(await ensureSwapPrices(["BTC", " btc "]), true);
  assert.deepEqual([swapPriceUsd(" btc "), swapPriceUsd("qusd")], [90_000, 1]);
  assert.equal(await ensureSwapPrices(["BTC", "WBTC"]), false);
  assert.equal(await ensureSwapPrices(["BTC", "WBTC"]), false);
  t.mock.timers.tick(MINUTE_MS);
  assert.equal(await ensureSwapPrices(["BTC"]), false);
  assert.deepEqual(asked, ["BTC", "WBTC", "WBTC", "BTC"]);
});

test("callers that wait for another's request learn of the price too", async () => {
  market = { BTC: 90_000, SOL: 150 };
  const { ensureSwapPrices } = await openPage();
  const answers = [["BTC"], ["BTC", "QUSD"], ["SOL", "BTC"], ["SOL"]].map(ensureSwapPrices);
  assert.deepEqual(await Promise.all(answers), [true, true, true, true]);
  assert.deepEqual(asked, ["BTC", "SOL"]);
});

test("ignores an old price, and reports the same price as new afterwards", async (t) => {
  t.mock.timers.enable({ apis: ["Date"], now: 100 * MINUTE_MS });
  market = { BTC: 90_000 };
  await (await openPage()).ensureSwapPrices(["BTC"]);
  t.mock.timers.tick(14 * MINUTE_MS);
  const { ensureSwapPrices, swapPriceUsd } = await openPage();
  assert.equal(swapPriceUsd("BTC"), 90_000);

  t.mock.timers.tick(2 * MINUTE_MS);
  market = {};
  assert.equal(swapPriceUsd("BTC"), null);
  assert.equal(await ensureSwapPrices(["BTC"]), false);
  market = { BTC: 90_000 };
  assert.equal(await ensureSwapPrices(["BTC"]), true);
});

test("ignores a price that leaps until the second source agrees", async (t) => {
  t.mock.timers.enable({ apis: ["Date"], now: 100 * MINUTE_MS });
  market = { BTC: 60_000 };
  const { ensureSwapPrices, isSwapPriceDoubted, swapPriceUsd } = await openPage();
  await ensureSwapPrices(["BTC"]);
  market = { BTC: 600 };
  t.mock.timers.tick(MINUTE_MS);
  assert.equal(await ensureSwapPrices(["BTC"]), true);
  assert.deepEqual([swapPriceUsd("BTC"), isSwapPriceDoubted("btc")], [null, true]);
  await ensureSwapPrices(["BTC"]);
  assert.equal(asked.length, 2);

  otherUsd = 61_000;
  t.mock.timers.tick(MINUTE_MS);
  assert.equal(await ensureSwapPrices(["BTC"]), true);
  assert.deepEqual([swapPriceUsd("BTC"), isSwapPriceDoubted("BTC")], [61_000, false]);
});

test("shows dust as worth something, and an unknown value as nothing", async () => {
  const { formatApproxUsd } = await openPage();
  assert.equal(formatApproxUsd("1234.5", 1), "≈ $1,234.50");
  assert.equal(formatApproxUsd(0.5, 0.01), "< $0.01");
  for (const [amount, price] of [
    ["", 5],
    ["x", 5],
    ["1", null],
    [-1, 5],
  ] as const) {
    assert.equal(formatApproxUsd(amount, price), "");
  }
});
