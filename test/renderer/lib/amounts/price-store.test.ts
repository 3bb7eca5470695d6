/*
 * Runs the price store against an in-memory `localStorage`, a mocked clock and an `ask` function
 * that answers from `market`. Each request is recorded in `asked`, so the tests can check how
 * often the store asks as well as what it returns. Opening a second store over the same storage
 * plays a restart of the app. The tests change `market` or move the clock, then load or renew,
 * then read prices and doubts.
 */
import assert from "node:assert/strict";
import { afterEach, test } from "node:test";
import { createPriceStore } from "../../../../app/renderer/lib/amounts/price-store.js";

const KEY = "prices";
const MINUTE_MS = 60_000;
const NOON = Date.UTC(2026, 0, 1, 12);
const storage = new Map<string, string>();
/** The source's prices: null for a coin that is no longer traded. */
let market: Record<string, number | null> = {};
let asked: string[] = [];

// Imports run before this assignment, so the store can only find this object once it is called. A
// missing key gives null, as in a browser.
Object.assign(globalThis, {
  localStorage: {
    getItem: (key: string) => storage.get(key) ?? null,
    setItem: (key: string, text: string) => storage.set(key, text),
  },
});
// `market` is not reset here, so a test that makes the store ask has to set its own.
afterEach(() => {
  storage.clear();
  asked = [];
});

const openStore = (options = {}) =>
  createPriceStore<string>({
    storageKey: KEY,
    keyOf: String,
    // One entry in `asked` is one request, with its coins joined by a space. An empty `market`
    // makes the request fail. A coin that `market` lacks is left out of the answer, while a null
    // one is answered with null.
    async ask(coins) {
      asked.push(coins.join(" "));
      if (!Object.keys(market).length) throw new Error("away");
      const prices = coins
        .filter((coin) => market[coin] !== undefined)
        .map((coin) => [coin, market[coin] && { usd: market[coin], fetchedAt: Date.now() }]);
      return Object.fromEntries(prices) as Record<string, null>;
    },
    ...options,
  });

// The four loads start together. The second waits for the first one's BTC, the third asks for SOL
// alone, and the fourth waits for that. This gives two requests and two changes.
test("asks for what is due, and never twice at once", async (t) => {
  t.mock.timers.enable({ apis: ["Date"], now: NOON });
  market = { BTC: 90_000, SOL: 150 };
  const store = openStore();
  let changes = 0;
  store.onChange(() => changes++);
  const prices = await Promise.all(
    [["BTC"], ["BTC"], ["SOL", "BTC"], ["SOL"]].map(async (coins) => {
      await store.load(coins);
      return coins.map(store.getRecentPriceUsd);
    }),
  );
  assert.deepEqual(prices, [[90_000], [90_000], [150, 90_000], [150]]);
  assert.deepEqual([asked.splice(0), changes], [["BTC", "SOL"], 2]);

  // At minute 4 both prices are still fresh in the new store, but `renew` asks for SOL regardless.
  // At minute 5 BTC is five minutes old and SOL only one, so `load` asks for BTC alone.
  t.mock.timers.tick(4 * MINUTE_MS);
  const next = openStore();
  await next.load(["BTC", "SOL"]);
  assert.deepEqual(asked.splice(0), []);
  await next.renew(["SOL"]);
  t.mock.timers.tick(MINUTE_MS);
  await next.load(["BTC", "SOL"]);
  assert.deepEqual(asked, ["SOL", "BTC"]);
});

// The clock stands still during the loop. The first call fails, the pause of two minutes holds
// back the second, a pause of 0 asks again, and one minute holds back the fourth. Once exactly two
// minutes have passed, the same pause no longer applies.
test("frequent callers wait after a failure, others don't", async (t) => {
  t.mock.method(console, "warn", () => {});
  t.mock.timers.enable({ apis: ["Date"], now: NOON });
  market = {};
  const store = openStore();
  for (const [pauseMinutes, requests] of [
    [2, 1],
    [2, 1],
    [0, 2],
    [1, 2],
  ] as const) {
    await store.load(["BTC"], pauseMinutes * MINUTE_MS);
    assert.equal(asked.length, requests);
  }
  t.mock.timers.tick(2 * MINUTE_MS);
  await store.load(["BTC"], 2 * MINUTE_MS);
  assert.equal(asked.length, 3);
});

test("asks for a doubted price again on its own, also after a restart", async (t) => {
  t.mock.timers.enable({ apis: ["Date", "setTimeout"], now: NOON });
  market = { BTC: 60_000 };
  const store = openStore();
  await store.load(["BTC"]);
  t.mock.timers.tick(5 * MINUTE_MS);
  market = { BTC: 90_000 };
  await store.load(["BTC"]);
  await store.load(["BTC"]);
  assert.deepEqual([store.isPriceDoubted("BTC"), store.getPriceUsd("BTC")], [true, null]);
  assert.equal(asked.length, 2);
  // Nothing is awaited from here until the next store is open, so the answer to this third request
  // is not handled yet and storage still holds the doubt.
  t.mock.timers.tick(MINUTE_MS);
  assert.equal(asked.length, 3);

  t.mock.timers.reset();
  t.mock.timers.enable({ apis: ["Date", "setTimeout"], now: NOON + 20 * MINUTE_MS });
  const next = openStore();
  assert.deepEqual([next.isPriceDoubted("BTC"), next.getRecentPriceUsd("BTC")], [true, null]);
  await next.load(["BTC"]);
  assert.deepEqual([next.isPriceDoubted("BTC"), next.getRecentPriceUsd("BTC")], [false, 90_000]);
});

// The null removes both the price and the doubt, but 1 stays the price to compare with. So 0.01 is
// doubted again afterwards, and 1.002 is accepted at once.
test("compares a price with the last one, even if there was none in between", async (t) => {
  t.mock.timers.enable({ apis: ["Date", "setTimeout"], now: NOON });
  const store = openStore();
  const shown = [];
  for (const usd of [1, 0.01, null, 0.01, 1.002]) {
    market = { USDT: usd };
    await store.renew(["USDT"]);
    shown.push([store.getPriceUsd("USDT"), store.isPriceDoubted("USDT")]);
  }
  assert.deepEqual(shown, [
    [1, false],
    [null, true],
    [null, false],
    [null, true],
    [1.002, false],
  ]);
});

test("checks a price with one that no longer shows, for a day", async (t) => {
  t.mock.timers.enable({ apis: ["Date", "setTimeout"], now: NOON });
  for (const [hours, isDoubted] of [
    [23, true],
    [24, false],
  ] as const) {
    // This replaces the whole stored text, so the second case doesn't see prices from the first.
    storage.set(
      KEY,
      JSON.stringify({ BTC: { usd: 60_000, fetchedAt: NOON - hours * 60 * MINUTE_MS } }),
    );
    const options = { maxStoredAgeMs: 15 * MINUTE_MS };
    // The first visit saves it again with the price of another coin.
    market = { SOL: 150 };
    await openStore(options).load(["SOL"]);
    market = { BTC: 90_000 };
    // The old price is too old to show, yet it must have survived the save above. At 23 hours the
    // jump from 60,000 to 90,000 is doubted; at exactly 24 hours there is nothing left to compare
    // with.
    const store = openStore(options);
    await store.load(["BTC"]);
    assert.equal(store.isPriceDoubted("BTC"), isDoubted);
  }
});

test("reads stored prices, and ignores what isn't one", (t) => {
  t.mock.timers.enable({ apis: ["Date"], now: NOON });
  const fetchedAt = NOON - 20 * MINUTE_MS;
  const doubted = { usd: 600, fetchedAt };
  const cases: [stored: unknown, options: object, usd: number | null, isDoubted: boolean][] = [
    [{ BTC: { usd: 5, fetchedAt, doubted } }, {}, null, true],
    [{ BTC: { usd: 5, fetchedAt, source: "mexc" } }, {}, 5, false],
    [{ BTC: { usd: 5, fetchedAt } }, { maxStoredAgeMs: 15 * MINUTE_MS }, null, false],
    [{ BTC: { usd: -1, fetchedAt } }, {}, null, false],
    [null, {}, null, false],
  ];
  for (const [stored, options, usd, isDoubted] of cases) {
    storage.set(KEY, JSON.stringify(stored));
    const store = openStore(options);
    const known = [store.getPriceUsd("BTC"), store.isPriceDoubted("BTC")];
    assert.deepEqual(known, [usd, isDoubted], JSON.stringify(stored));
  }
  // Text that isn't valid JSON must not make opening the store throw.
  storage.set(KEY, "{");
  assert.equal(openStore().getPriceUsd("BTC"), null);
});
