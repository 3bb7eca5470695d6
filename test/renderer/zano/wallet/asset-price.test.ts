/*
 * Runs the price module in a browser page against made-up sources and checks which prices it
 * accepts. open() saves old prices and sets the main process's answers as the page opens, replaces
 * fetch, and loads the module last, so that the module meets the fakes from its first line on. A
 * test then calls refresh(), which updates the prices and reads five of them in a fixed order,
 * with null for an unknown one. answer() can change the explorer's replies between two refreshes
 * of one page.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import { ZANO_ASSET_IDS } from "../../../../app/contract/build-settings.js";
import type * as pageModule from "../../../../app/renderer/zano/wallet/asset-price.js";
import { loadModule, openPage } from "../../../support/renderer.js";

declare const prices: typeof pageModule;

const STORAGE_KEY = "zano_wallet_last_prices_v3";
const MINUTE_MS = 60_000;

interface Market {
  /** The main process's answers. */
  answers?: Record<string, unknown>;
  /** The explorer's answers by ticker. */
  explorer?: Record<string, unknown>;
  /** The last saved prices. */
  stored?: Record<string, number>;
  /**
   * Age of all saved prices; they count as new if it is left out.
   */
  storedAgeMs?: number;
}

const priceOf = (usd: number, ageMs = 0) => ({ usd, fetchedAt: Date.now() - ageMs });

async function open({ answers, explorer = {}, stored = {}, storedAgeMs }: Market) {
  const saved = Object.entries(stored).map(([ticker, usd]) => [ticker, priceOf(usd, storedAgeMs)]);
  const page = await openPage("start/get-started.html", {
    answers,
    storage: { [STORAGE_KEY]: JSON.stringify(Object.fromEntries(saved)) },
  });
  const answer = (found: Record<string, unknown>) =>
    page.evaluate(
      (given, ids) => {
        globalThis.fetch = async (url) => {
          const [, id] = /\/api\/price\?asset_id=(\w+)/.exec(url as string) ?? [];
          const ticker = Object.keys(given).find((name) => ids[name] === id);
          // An id without a given answer rejects with the TypeError that a real fetch throws when
          // the network fails.
          if (!ticker) throw new TypeError("Failed to fetch");
          return Response.json(given[ticker]);
        };
      },
      found,
      ZANO_ASSET_IDS as Record<string, string>,
    );
  await answer(explorer);
  await loadModule(page, "zano/wallet/asset-price.ts", "prices");
  /** The prices of ZANO, BTCX, ETHX, BCHX and qUSD. */
  const refresh = () =>
    page.evaluate(async () => {
      await prices.refreshPrices();
      return ["ZANO", "BTCX", "ETHX", "BCHX", "qUSD"].map(prices.getAssetPriceUsd);
    });
  return { page, answer, refresh };
}

test("keeps the prices that arrive, and asks again only for ZANO's and missing ones", async () => {
  const price = (usd: number) => ({ success: true, data: { usd } });
  const { page, answer, refresh } = await open({
    answers: { priceZano: priceOf(9) },
    explorer: {
      BTCX: price(60_000),
      ETHX: { success: false, data: { usd: 3000 } },
      BCHX: price(0),
    },
  });
  // ETHX stays unknown because success is false, whatever its usd says, and BCHX because zero is
  // no price. qUSD is 1 without an answer from anywhere.
  assert.deepEqual(await refresh(), [9, 60_000, null, null, 1]);
  await answer({ BTCX: price(1), ETHX: price(3000) });
  // BTCX keeps 60,000 although the explorer would now say 1, while the missing ETHX is filled in.
  assert.deepEqual(await refresh(), [9, 60_000, 3000, null, 1]);
  assert.deepEqual(await page.evaluate(() => requests), [["priceZano"], ["priceZano"]]);
});

test("refuses a price that comes with a megabyte of padding", async () => {
  const data = { usd: 60_000, padding: " ".repeat(1e6) };
  const { refresh } = await open({ explorer: { BTCX: { success: true, data } } });
  assert.deepEqual(await refresh(), [null, null, null, null, 1]);
});

test("a price that has changed a lot since the last start counts only if another source confirms it", async () => {
  const explorer = { BTCX: { success: true, data: { usd: 600 } } };
  const stored = { ZANO: 9, BTCX: 60_000 };
  // Without a second source neither jump counts. If the second one disagrees, its price wins (8,
  // not 90); if it is close, the first price stays (90, not 91).
  for (const [other, expected] of [
    [{}, [null, null]],
    [{ priceTickers: { ZANO: priceOf(8) }, priceMarket: priceOf(61_000) }, [8, 61_000]],
    [{ priceTickers: { ZANO: priceOf(91) }, priceMarket: priceOf(610) }, [90, 600]],
  ] as const) {
    const answers = { priceZano: priceOf(90), ...other };
    const { page, refresh } = await open({
      answers,
      explorer,
      stored,
      storedAgeMs: 300 * MINUTE_MS,
    });
    assert.deepEqual((await refresh()).slice(0, 2), expected);
    // The first request is the one for ZANO's price; the sort makes the order of the two checks
    // after it irrelevant.
    const asked = await page.evaluate(() => requests.slice(1));
    assert.deepEqual(asked.sort(), [
      ["priceMarket", "BTC"],
      ["priceTickers", ["ZANO"]],
    ]);
  }
});

test("without any answer, the last prices are used for fifteen minutes", async () => {
  for (const [ageMinutes, usd] of [
    [10, 50_000],
    [20, null],
  ] as const) {
    const storedAgeMs = ageMinutes * MINUTE_MS;
    const { refresh } = await open({ stored: { BTCX: 50_000 }, storedAgeMs });
    assert.equal((await refresh())[1], usd);
  }
});
