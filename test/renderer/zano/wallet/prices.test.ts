/*
 * Runs the price functions in a browser page with made-up answers and checks the map of prices
 * they return. open() fakes three sources before the module loads: saved prices in localStorage,
 * the main process for ZANO and Bitcoin, and a replaced fetch for the explorer. ask() then calls
 * one of two operations and reduces its map to plain dollar figures, or gives null if there is no
 * map. The order of the calls matters, as later ones build on the prices the page already has.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import type * as pageModule from "../../../../app/renderer/zano/wallet/prices.js";
import { loadModule, openPage } from "../../../support/renderer.js";

declare const prices: typeof pageModule;

const CACHE_KEY = "zano_wallet_last_prices_v3";
const MINUTE_MS = 60_000;

interface Market {
  /** ZANO's price; undefined if it can't be fetched. */
  zano?: number;
  /** The explorer's answers by the first letter of the asset's id. */
  explorer?: Record<string, unknown>;
  /** Bitcoin's market price. */
  btc?: number;
  /** The last saved BTCX price, and the age of all saved prices. */
  cached?: { btcx: number; ageMs: number };
}

async function open({ zano: zanoUsd, explorer = {}, btc, cached }: Market) {
  const fetchedAt = Date.now() - (cached?.ageMs ?? 0);
  // The saved 7 for qUSD must not show up; the tests expect 1.
  const stored = { BTCX: { usd: cached?.btcx, fetchedAt }, qUSD: { usd: 7, fetchedAt } };
  // A price that is left out adds no answer at all, and without cached nothing is saved
  // beforehand.
  const page = await openPage("start/get-started.html", {
    answers: {
      ...(zanoUsd && { priceZano: { usd: zanoUsd, fetchedAt: Date.now() } }),
      ...(btc && { priceMarket: { usd: btc, fetchedAt: Date.now() } }),
    },
    storage: cached && { [CACHE_KEY]: JSON.stringify(stored) },
  });
  await page.evaluate((answers) => {
    globalThis.fetch = async (url) => {
      // The first letter of the id tells the assets apart; a URL without one gives an empty
      // letter, which no test answers, so it fails like a lost connection.
      const [, letter = ""] = /\/api\/price\?asset_id=(.)/.exec(url as string) ?? [];
      if (!(letter in answers)) throw new TypeError("Failed to fetch");
      return Response.json(answers[letter]);
    };
  }, explorer);
  await loadModule(page, "zano/wallet/prices.ts", "prices");
  const ask = (operation: "fetchInitialPrices" | "refreshZanoPrice") =>
    page.evaluate(async (name) => {
      const map = await prices[name]();
      return map && Object.fromEntries(Object.entries(map).map(([key, { usd }]) => [key, usd]));
    }, operation);
  return { page, ask };
}

test("keeps the prices that arrive, and leaves out a missing one", async () => {
  const explorer = {
    b: { success: true, data: { usd: 60_000, usd_24h_change: -1.5 } },
    c: { success: false, data: { usd: 3000 } },
    d: { success: true, data: { usd: 0 } },
  };
  const { page, ask } = await open({ zano: 9, explorer });
  assert.deepEqual(await ask("fetchInitialPrices"), { ZANO: 9, BTCX: 60_000, qUSD: 1 });
  assert.deepEqual(await ask("refreshZanoPrice"), { ZANO: 9, BTCX: 60_000, qUSD: 1 });
  await page.evaluate(() => prices.fetchInitialPrices());
  // Three calls but two requests to the main process: one call was served from what the page had.
  assert.equal(await page.evaluate(() => requests.length), 2);
  const stored = await page.evaluate((key) => localStorage.getItem(key)!, CACHE_KEY);
  assert.deepEqual(Object.keys(JSON.parse(stored) as object), ["ZANO", "BTCX", "qUSD"]);
});

test("asks again only for wrapped coins without a price", async () => {
  const price = (usd: number) => ({ success: true, data: { usd } });
  const { page, ask } = await open({ zano: 9, explorer: { b: price(60_000) } });
  assert.deepEqual(await ask("fetchInitialPrices"), { ZANO: 9, BTCX: 60_000, qUSD: 1 });
  const answers = { b: price(1), c: price(3000) };
  await page.evaluate((given) => {
    globalThis.fetch = async (url) => {
      const [, letter = ""] = /\/api\/price\?asset_id=(.)/.exec(url as string) ?? [];
      // An asset without an answer gets an empty object here, which is a reply without a price,
      // not a failed request.
      return Response.json(given[letter as keyof typeof given] ?? {});
    };
  }, answers);
  assert.deepEqual(await ask("refreshZanoPrice"), { ZANO: 9, BTCX: 60_000, qUSD: 1, ETHX: 3000 });
});

test("refuses a price that comes with a megabyte of padding", async () => {
  const data = { usd: 60_000, padding: " ".repeat(1e6) };
  const { ask } = await open({ zano: 9, explorer: { b: { success: true, data } } });
  assert.deepEqual(await ask("fetchInitialPrices"), { ZANO: 9, qUSD: 1 });
});

test("a price that has changed a lot since the last start counts only if the market confirms it", async () => {
  const explorer = { b: { success: true, data: { usd: 600 } } };
  const cached = { btcx: 60_000, ageMs: 300 * MINUTE_MS };
  // With 600 from the explorer against a saved 60,000, a market price of 61,000 replaces it, 610
  // confirms it, and none leaves it in doubt.
  for (const [btc, counts] of [
    [undefined, null],
    [61_000, 61_000],
    [610, 600],
  ] as const) {
    const { page } = await open({ explorer, cached, btc });
    // Reads the record itself, because ask() drops the doubted mark.
    const btcx = await page.evaluate(async () => (await prices.fetchInitialPrices())!.BTCX!);
    assert.equal(btcx.doubted ? null : btcx.usd, counts);
  }
});

test("without any answer, the last prices are used for fifteen minutes", async () => {
  const recent = await open({ cached: { btcx: 50_000, ageMs: 10 * MINUTE_MS } });
  assert.deepEqual(await recent.ask("fetchInitialPrices"), { BTCX: 50_000, qUSD: 1 });
  // Nothing new came, hence null, but the earlier prices are still there for the next call.
  assert.equal(await recent.ask("refreshZanoPrice"), null);
  assert.deepEqual(await recent.ask("fetchInitialPrices"), { BTCX: 50_000, qUSD: 1 });

  // Past the limit there is no map at all, not even one with qUSD.
  const old = await open({ cached: { btcx: 50_000, ageMs: 20 * MINUTE_MS } });
  assert.equal(await old.ask("fetchInitialPrices"), null);
});
