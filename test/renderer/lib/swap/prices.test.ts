/*
 * Checks how swap prices are fetched, remembered and doubted, and how amounts are worded with
 * them. The fakes for `localStorage` and `zano` are installed before the module loads, which is
 * why it is imported dynamically and only its type statically. Tests steer the two price sources
 * through `market` and `otherUsd`, which keep their values from one test to the next, while
 * storage is cleared.
 */
import assert from "node:assert/strict";
import { beforeEach, test } from "node:test";
import type * as Prices from "../../../../app/renderer/lib/swap/prices.js";

const MINUTE_MS = 60_000;
const storage = new Map<string, string>();
let market: Record<string, number> = {};
/** The second source's price. */
let otherUsd: number | null = null;
/**
 * Node caches modules by full URL, so a new query number gives each page its own module state,
 * with only `storage` shared.
 */
let pages = 0;

Object.assign(globalThis, {
  localStorage: {
    getItem: (key: string) => storage.get(key) ?? null,
    setItem: (key: string, text: string) => storage.set(key, text),
  },
  zano: {
    // The stamps use the mocked clock, so a price ages only when a test ticks.
    priceMarket: async () => otherUsd && { usd: otherUsd, fetchedAt: Date.now() },
    async priceTickers(tickers: string[]) {
      // Tickers without a market price are left out of the answer, as happens to qUSD below; its
      // price of 1 comes from the module itself.
      const known = tickers.filter((ticker) => market[ticker]);
      const prices = known.map((name) => [name, { usd: market[name], fetchedAt: Date.now() }]);
      return Object.fromEntries(prices) as object;
    },
  },
});
beforeEach(() => storage.clear());

/** A fresh copy of the module, as in a newly loaded page. */
const openPage = () =>
  import(`../../../../app/renderer/lib/swap/prices.js?${++pages}`) as Promise<typeof Prices>;

test("knows a price for a quarter of an hour, also in the next page", async (t) => {
  t.mock.timers.enable({ apis: ["Date"], now: 100 * MINUTE_MS });
  market = { BTC: 90_000 };
  const first = await openPage();
  await first.ensureSwapPrices(["BTC", "qUSD"]);
  assert.deepEqual([first.swapPriceUsd("BTC"), first.swapPriceUsd("qUSD")], [90_000, 1]);
  t.mock.timers.tick(14 * MINUTE_MS);
  // This page fetches nothing, so its price comes from storage. It is good at 14 minutes and gone
  // at 16.
  const { swapPriceUsd } = await openPage();
  assert.equal(swapPriceUsd("BTC"), 90_000);
  t.mock.timers.tick(2 * MINUTE_MS);
  assert.equal(swapPriceUsd("BTC"), null);
});

test("ignores a price that leaps until the second source agrees", async (t) => {
  t.mock.timers.enable({ apis: ["Date", "setTimeout"], now: 100 * MINUTE_MS });
  market = { BTC: 60_000 };
  const { ensureSwapPrices, isSwapPriceDoubted, swapPriceUsd } = await openPage();
  await ensureSwapPrices(["BTC"]);
  // A hundredfold drop. The 60,000 from five minutes ago would still be fresh, but while the
  // second source is silent neither price is given out.
  market = { BTC: 600 };
  t.mock.timers.tick(5 * MINUTE_MS);
  await ensureSwapPrices(["BTC"]);
  assert.deepEqual([swapPriceUsd("BTC"), isSwapPriceDoubted("BTC")], [null, true]);

  // The first source still says 600. The second is close to the earlier 60,000, so its own price
  // is used and the doubt ends.
  otherUsd = 61_000;
  t.mock.timers.tick(MINUTE_MS);
  await ensureSwapPrices(["BTC"]);
  assert.deepEqual([swapPriceUsd("BTC"), isSwapPriceDoubted("BTC")], [61_000, false]);
});

test("shows dust as worth something, and an unknown value as nothing", async () => {
  const { formatApproxUsd } = await openPage();
  assert.equal(formatApproxUsd("1234.5", 1), "≈ $1,234.50");
  // Half a cent is worth something, so it is shown as below a cent.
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

test("names a loss from 10% on, unless a price is unknown", async () => {
  const { describeLoss } = await openPage();
  // The loss is the missing share of the sent value: 0.005 at 60,000 is 300, and receiving 90
  // loses 70%. Receiving 90.1 of 100 loses 9.9%, below the limit. Losing nearly all of a million
  // reads 99%, as the share is not rounded up to 100%.
  const cases: [sent: [string, number | null], received: [string, number | null], share: string][] =
    [
      [["300", 1], ["90", 1], "70%"],
      [["0.005", 60_000], ["90", 1], "70%"],
      [["100", 1], ["90", 1], "10%"],
      [["100", 1], ["90.1", 1], ""],
      [["100", 1], ["120", 1], ""],
      [["1000000", 1], ["0.01", 1], "99%"],
      [["300", null], ["90", 1], ""],
      [["300", 1], ["90", null], ""],
      [["", 1], ["90", 1], ""],
      [["300", 1], ["", 1], ""],
    ];
  for (const [sent, received, share] of cases) {
    const [from, to] = [sent, received].map(([amount, priceUsd]) => ({ amount, priceUsd }));
    const text = share && `This swap pays out ${share} less than what you send is worth.`;
    assert.equal(describeLoss(from!, to!), text);
  }
});
