import assert from "node:assert/strict";
import { test } from "node:test";
import type * as pageModule from "../../../../app/renderer/zano/wallet/asset-price.js";
import { loadModule, openPage } from "../../../support/renderer.js";

declare const prices: typeof pageModule;

const STORAGE_KEY = "zano_wallet_last_prices_v3";
const MINUTE_MS = 60_000;

interface Market {
  /** ZANO's price; undefined if it can't be fetched. */
  zano?: number;
  /** The explorer's answers by the first letter of the asset's id. */
  explorer?: Record<string, unknown>;
  /** Bitcoin's market price. */
  btc?: number;
  /** The last saved BTCX price, and its age. */
  stored?: { btcx: number; ageMs: number };
}

async function open({ zano: zanoUsd, explorer = {}, btc, stored }: Market) {
  const btcx = stored && { usd: stored.btcx, fetchedAt: Date.now() - stored.ageMs };
  const page = await openPage("start/get-started.html", {
    answers: {
      ...(zanoUsd && { priceZano: { usd: zanoUsd, fetchedAt: Date.now() } }),
      ...(btc && { priceMarket: { usd: btc, fetchedAt: Date.now() } }),
    },
    storage: btcx && { [STORAGE_KEY]: JSON.stringify({ BTCX: btcx }) },
  });
  const answer = (answers: Record<string, unknown>) =>
    page.evaluate((given) => {
      globalThis.fetch = async (url) => {
        const [, letter = ""] = /\/api\/price\?asset_id=(.)/.exec(url as string) ?? [];
        if (!(letter in given)) throw new TypeError("Failed to fetch");
        return Response.json(given[letter]);
      };
    }, answers);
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
    zano: 9,
    explorer: { b: price(60_000), c: { success: false, data: { usd: 3000 } }, d: price(0) },
  });
  assert.deepEqual(await refresh(), [9, 60_000, null, null, 1]);
  await answer({ b: price(1), c: price(3000) });
  assert.deepEqual(await refresh(), [9, 60_000, 3000, null, 1]);
  assert.deepEqual(await page.evaluate(() => requests), [["priceZano"], ["priceZano"]]);
});

test("refuses a price that comes with a megabyte of padding", async () => {
  const data = { usd: 60_000, padding: " ".repeat(1e6) };
  const { refresh } = await open({ zano: 9, explorer: { b: { success: true, data } } });
  assert.deepEqual(await refresh(), [9, null, null, null, 1]);
});

test("a price that has changed a lot since the last start counts only if the market confirms it", async () => {
  const explorer = { b: { success: true, data: { usd: 600 } } };
  const stored = { btcx: 60_000, ageMs: 300 * MINUTE_MS };
  for (const [btc, counts] of [
    [undefined, null],
    [61_000, 61_000],
    [610, 600],
  ] as const) {
    const { refresh } = await open({ explorer, stored, btc });
    assert.equal((await refresh())[1], counts);
  }
});

test("without any answer, the last prices are used for fifteen minutes", async () => {
  for (const [ageMinutes, usd] of [
    [10, 50_000],
    [20, null],
  ] as const) {
    const stored = { btcx: 50_000, ageMs: ageMinutes * MINUTE_MS };
    const { refresh } = await open({ stored });
    assert.equal((await refresh())[1], usd);
  }
});
