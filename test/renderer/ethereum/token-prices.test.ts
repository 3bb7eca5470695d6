/*
 * Checks how token prices are requested, kept and doubted, with a map in place of localStorage and
 * a stub in place of fetch. Each instance made by createTokenPrices reads what an earlier one
 * stored under the same key, so a second instance plays a reloaded page. The storage and fetch are
 * global, so they are reset after each test.
 */
import assert from "node:assert/strict";
import { afterEach, test } from "node:test";
import { createTokenPrices } from "../../../app/renderer/ethereum/token-prices.js";

const KEY = "token prices";
const MINUTE_MS = 60_000;
const USDT = { address: "0xAA", coingeckoId: "tether" };
const DAI = { address: "0xBB", coingeckoId: "dai" };
const LINK = { address: "0xCC" };
const UNKNOWN = { address: "0xDD" };
const storage = new Map<string, string>();
const realFetch = globalThis.fetch;

// Installed before any test creates an instance, since Node itself may have no usable
// localStorage.
Object.assign(globalThis, {
  localStorage: {
    getItem: (key: string) => storage.get(key) ?? null,
    setItem: (key: string, text: string) => storage.set(key, text),
  },
});
afterEach(() => {
  globalThis.fetch = realFetch;
  storage.clear();
});

/** Stubs the price service, and returns the list of requests that it receives. */
function answerWith(answer: Record<string, unknown>): string[] {
  const asked: string[] = [];
  globalThis.fetch = async (address) => {
    const { pathname, search } = new URL(address as string);
    // The path starts with a slash, so split puts an empty string first and slice(4) drops three
    // segments along with it.
    asked.push(pathname.split("/").slice(4).join("/") + search);
    return Response.json(answer);
  };
  return asked;
}

test("tokens with a known name share a request, and recent prices aren't requested again", async (t) => {
  t.mock.timers.enable({ apis: ["Date"], now: 100 * MINUTE_MS });
  const asked = answerWith({
    tether: { usd: 1.001 },
    dai: { usd: 0.999 },
    "0xcc": { usd: 14 },
  });
  const tokens = [USDT, LINK, DAI, UNKNOWN];
  const prices = createTokenPrices(KEY);
  // The two loads overlap and the third follows at once, yet each request goes out only once. USDT
  // and DAI share the first, and the tokens without an id are asked for one by one.
  await Promise.all([prices.load(tokens), prices.load(tokens)]);
  await prices.load(tokens);
  assert.deepEqual(asked.splice(0), [
    "price?ids=tether%2Cdai&vs_currencies=usd",
    "token_price/ethereum?contract_addresses=0xcc&vs_currencies=usd",
    "token_price/ethereum?contract_addresses=0xdd&vs_currencies=usd",
  ]);
  assert.deepEqual(tokens.map(prices.getRecentPriceUsd), [1.001, 14, 0.999, null]);

  // Only the token without a price is due again so soon.
  t.mock.timers.tick(3 * MINUTE_MS);
  await prices.load(tokens);
  assert.equal(asked.splice(0).length, 1);

  // Now 16 minutes after the first load: LINK's stored price is still known, but no longer recent.
  t.mock.timers.tick(13 * MINUTE_MS);
  const next = createTokenPrices(KEY);
  assert.deepEqual([next.getPriceUsd(LINK), next.getRecentPriceUsd(LINK)], [14, null]);
});

test("compares a token's second price with its first, even after an answer without a price", async (t) => {
  t.mock.timers.enable({ apis: ["Date"], now: Date.UTC(2026, 0, 1) });
  const prices = createTokenPrices(KEY);
  const shown = [];
  // After 1, the answer 0.01 is doubted and hidden. The null ends the doubt but not the memory of
  // 1, so the next 0.01 is doubted again, while 1.002 is close enough to be shown.
  for (const usd of [1, 0.01, null, 0.01, 1.002]) {
    answerWith({ tether: { usd } });
    await prices.load([USDT]);
    shown.push([prices.getPriceUsd(USDT), prices.isPriceDoubted(USDT)]);
    t.mock.timers.tick(5 * MINUTE_MS);
  }
  assert.deepEqual(shown, [
    [1, false],
    [null, true],
    [null, false],
    [null, true],
    [1.002, false],
  ]);
});

test("a failed request keeps a price, and an answer without the token removes it", async (t) => {
  t.mock.method(console, "warn", () => {});
  const link = { usd: 14, fetchedAt: Date.now() - 30 * MINUTE_MS };
  // The first two entries are malformed and have to be ignored without losing the third.
  storage.set(KEY, JSON.stringify({ "0xAA": 1, "0xbb": "x", "0xcc": link }));
  const prices = createTokenPrices(KEY);
  globalThis.fetch = async () => new Response("busy", { status: 429 });
  await prices.load([USDT, LINK]);
  assert.deepEqual([USDT, DAI, LINK].map(prices.getPriceUsd), [null, null, 14]);
  assert.equal(prices.getRecentPriceUsd(LINK), null);

  // A successful answer that lacks the token is news, unlike the failure above, so the stored 14
  // has to go.
  const later = createTokenPrices(KEY);
  answerWith({});
  await later.load([LINK]);
  assert.equal(later.getPriceUsd(LINK), null);
});
