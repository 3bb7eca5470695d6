/*
 * Tests how token prices are requested, kept and trusted. The module under test keeps its state in
 * memory and in localStorage, so a map takes the place of the storage, fetch is stubbed, and
 * openPage imports a new copy of the module for each simulated page load. What has to survive a
 * reload is put in the storage before that import.
 */
import assert from "node:assert/strict";
import { afterEach, test } from "node:test";
import type { EthereumToken } from "../../../app/contract/records/ethereum.js";
import type * as Prices from "../../../app/renderer/ethereum/prices.js";

const KEY = "zuderud_eviduv_ethereum_token_prices";
const MINUTE_MS = 60_000;
/**
 * A token with a service id also counts as a stablecoin here, and one without an id doesn't.
 */
const token = (address: string, coingeckoId?: string) =>
  ({ address, coingeckoId, stable: coingeckoId !== undefined }) as EthereumToken;
const USDT = token("0xAA", "tether");
const DAI = token("0xBB", "dai");
const LINK = token("0xCC");
const UNKNOWN = token("0xDD");
const storage = new Map<string, string>();
const realFetch = globalThis.fetch;
/**
 * Goes into the import's query string. A changed address makes Node evaluate the module again,
 * with empty memory.
 */
let pages = 0;

Object.assign(globalThis, {
  localStorage: {
    // The real localStorage answers null for a missing key, where a map gives undefined.
    getItem: (key: string) => storage.get(key) ?? null,
    setItem: (key: string, text: string) => storage.set(key, text),
  },
});
afterEach(() => {
  globalThis.fetch = realFetch;
  storage.clear();
});

/** A fresh copy of the module, as in a newly loaded page. */
const openPage = () =>
  import(`../../../app/renderer/ethereum/prices.js?${++pages}`) as Promise<typeof Prices>;

/** Stubs the price service, and returns the list of requests that it receives. */
function answerWith(answer: Record<string, unknown>): string[] {
  const asked: string[] = [];
  globalThis.fetch = async (address) => {
    const { pathname, search } = new URL(address as string);
    // Cuts the common start of the path and keeps the endpoint and its query, which is what the
    // tests compare.
    asked.push(pathname.split("/").slice(4).join("/") + search);
    return Response.json(answer);
  };
  return asked;
}

test("tokens with a known name share a request, and recent prices aren't requested again", async (t) => {
  // Just the clock is mocked, so promises and timers run as usual.
  t.mock.timers.enable({ apis: ["Date"], now: 100 * MINUTE_MS });
  const asked = answerWith({
    tether: { usd: 1.001 },
    dai: { usd: 0.999 },
    "0xcc": { usd: 14 },
  });
  const tokens = [USDT, LINK, DAI, UNKNOWN];
  const { ensureTokenPrices, getRecentTokenPriceUsd } = await openPage();
  // The second call starts while the first is still waiting, and must not cause requests of its
  // own.
  await Promise.all([ensureTokenPrices(tokens), ensureTokenPrices(tokens)]);
  await ensureTokenPrices(tokens);
  assert.deepEqual(asked.splice(0), [
    "price?ids=tether%2Cdai&vs_currencies=usd",
    "token_price/ethereum?contract_addresses=0xcc&vs_currencies=usd",
    "token_price/ethereum?contract_addresses=0xdd&vs_currencies=usd",
  ]);
  assert.deepEqual(tokens.map(getRecentTokenPriceUsd), [1.001, 14, 0.999, null]);

  // Only the token without a price is due again so soon.
  t.mock.timers.tick(3 * MINUTE_MS);
  // After three minutes the three known prices are still recent, so the single request is for
  // 0xdd.
  await ensureTokenPrices(tokens);
  assert.equal(asked.length, 1);
});

test("a failed request keeps a price, and an answer without the token removes it", async (t) => {
  t.mock.method(console, "warn", () => {});
  // The price is 30 minutes old, which makes it due for a request.
  const link = { usd: 14, fetchedAt: Date.now() - 30 * MINUTE_MS };
  storage.set(KEY, JSON.stringify({ "0xcc": link }));
  const { ensureTokenPrices, tokenPriceUsd } = await openPage();
  globalThis.fetch = async () => new Response("busy", { status: 429 });
  await ensureTokenPrices([USDT, LINK]);
  // The refused request leaves the old 14 in place, and USDT has no price to keep.
  assert.deepEqual([USDT, LINK].map(tokenPriceUsd), [null, 14]);

  const later = await openPage();
  answerWith({});
  await later.ensureTokenPrices([LINK]);
  assert.equal(later.tokenPriceUsd(LINK), null);
});

test("a stablecoin without a price counts as a dollar, unless its price is in doubt", async () => {
  const fetchedAt = Date.now() - 10 * MINUTE_MS;
  // A doubted price of 0.4 beside the kept 1 is enough to withhold DAI's price. USDT has no entry
  // and counts as 1; LINK is no stablecoin and gets null.
  const doubted = { usd: 0.4, fetchedAt, since: fetchedAt };
  storage.set(KEY, JSON.stringify({ "0xbb": { usd: 1, fetchedAt, doubted } }));
  const { assetPriceUsd } = await openPage();
  assert.deepEqual([USDT, DAI, LINK].map(assetPriceUsd), [1, null, null]);
});
