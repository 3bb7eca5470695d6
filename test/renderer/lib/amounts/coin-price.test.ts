import assert from "node:assert/strict";
import { afterEach, test } from "node:test";
import { createCoinPrice } from "../../../../app/renderer/lib/amounts/coin-price.js";

const KEY = "price";
const MINUTE_MS = 60_000;
const storage = new Map<string, string>();
const realFetch = globalThis.fetch;

Object.assign(globalThis, {
  zano: { priceMarket: async () => null },
  localStorage: {
    getItem: (key: string) => storage.get(key) ?? null,
    setItem: (key: string, text: string) => storage.set(key, text),
  },
});
afterEach(() => {
  globalThis.fetch = realFetch;
  storage.clear();
});

/** Stubs the price source, and returns a counter of its requests. */
function answerWith(answer: () => Response): () => number {
  let asked = 0;
  globalThis.fetch = async () => {
    asked += 1;
    return answer();
  };
  return () => asked;
}

const openPrice = () => createCoinPrice({ coin: "bitcoin", ticker: "BTC", storageKey: KEY });

test("reuses a fetched price for a while, also in the next page", async (t) => {
  t.mock.timers.enable({ apis: ["Date"], now: 100 * MINUTE_MS });
  const asked = answerWith(() => Response.json({ bitcoin: { usd: 90_000 } }));
  const price = openPrice();
  assert.equal(price.getPriceUsd(), null);
  let changes = 0;
  price.onChange(() => changes++);
  await Promise.all([price.load(), price.load()]);
  await price.load();
  assert.deepEqual([price.getRecentPriceUsd(), asked(), changes], [90_000, 1, 1]);

  t.mock.timers.tick(14 * MINUTE_MS);
  const next = openPrice();
  assert.equal(next.getRecentPriceUsd(), 90_000);
  t.mock.timers.tick(2 * MINUTE_MS);
  assert.deepEqual([next.getRecentPriceUsd(), next.getPriceUsd()], [null, 90_000]);
  await next.load();
  assert.deepEqual([next.getRecentPriceUsd(), asked()], [90_000, 2]);
});

test("fetches a doubted price again on its own, also after a restart", async (t) => {
  t.mock.timers.enable({ apis: ["Date", "setTimeout"], now: 100 * MINUTE_MS });
  const market = { usd: 60_000 };
  const asked = answerWith(() => Response.json({ bitcoin: market }));
  const price = openPrice();
  await price.load();
  t.mock.timers.tick(5 * MINUTE_MS);
  market.usd = 90_000;
  await price.load();
  await price.load();
  assert.deepEqual([price.isPriceDoubted(), price.getPriceUsd(), asked()], [true, null, 2]);

  t.mock.timers.tick(MINUTE_MS);
  assert.equal(asked(), 3);
  t.mock.timers.reset();
  t.mock.timers.enable({ apis: ["Date", "setTimeout"], now: 120 * MINUTE_MS });
  const next = openPrice();
  assert.deepEqual([next.isPriceDoubted(), next.getRecentPriceUsd()], [true, null]);
  await next.load();
  assert.deepEqual([next.isPriceDoubted(), next.getRecentPriceUsd()], [false, 90_000]);
});

test("an invalid answer doesn't remove the known price", async (t) => {
  t.mock.method(console, "warn", () => {});
  const answers = [
    () => new Response("busy", { status: 429 }),
    () => new Response("<html>"),
    () => Response.json(null),
    () => Response.json({ bitcoin: { usd: 0 } }),
    () => Response.json({ bitcoin: { usd: "Infinity" } }),
    () => Response.json({ monero: { usd: 5 } }),
  ];
  for (const answer of answers) {
    storage.set(KEY, JSON.stringify({ usd: 80_000, fetchedAt: Date.now() - 30 * MINUTE_MS }));
    answerWith(answer);
    const price = openPrice();
    await price.load();
    assert.deepEqual([price.getPriceUsd(), price.getRecentPriceUsd()], [80_000, null]);
  }
  for (const text of ["", "null", "{", '{"usd":-1}']) {
    storage.set(KEY, text);
    assert.equal(openPrice().getPriceUsd(), null, text);
  }
});
