/*
 * Checks how a coin's price is fetched, stored and aged, with the network, the storage and partly
 * the clock replaced. The stubs are globals shared by the tests, so the storage is emptied and the
 * real `fetch` put back after each one.
 */
import assert from "node:assert/strict";
import { afterEach, test } from "node:test";
import { createCoinPrice } from "../../../../app/renderer/lib/amounts/coin-price.js";

const KEY = "price";
const MINUTE_MS = 60_000;
const storage = new Map<string, string>();
const realFetch = globalThis.fetch;

// The imports have run before this line, so the module can find these stubs only when a price is
// used, not while it loads.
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

test("converts dollars at a recent price, and shows values at one of the same day", async (t) => {
  t.mock.timers.enable({ apis: ["Date"], now: 100 * MINUTE_MS });
  const asked = answerWith(() => Response.json({ bitcoin: { usd: 90_000 } }));
  const price = openPrice();
  await price.load();
  price.keepRecent();
  t.mock.timers.tick(16 * MINUTE_MS);
  assert.deepEqual([price.getRecentPriceUsd(), price.getPriceUsd()], [null, 90_000]);
  price.keepRecent();
  // After 16 minutes `keepRecent` and `load` share one request, which makes two with the first
  // `load`. The earlier `keepRecent` added none, as the price was still recent.
  await price.load();
  assert.deepEqual([price.getRecentPriceUsd(), asked()], [90_000, 2]);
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
    // At 30 minutes the stored price is too old to be recent but can still be shown. An answer
    // taken by mistake would therefore be seen in both values.
    const bitcoin = { usd: 80_000, fetchedAt: Date.now() - 30 * MINUTE_MS };
    storage.set(KEY, JSON.stringify({ bitcoin }));
    answerWith(answer);
    const price = openPrice();
    await price.load();
    assert.deepEqual([price.getPriceUsd(), price.getRecentPriceUsd()], [80_000, null]);
  }
});
