// Dollar prices of the Zano page's assets. The bridge-wrapped coins keep the first price that comes; only
// ZANO is asked for again.
import { ZANO_EXPLORER_URL } from "../../../bridge/build-settings.js";
import { fetchWhole } from "../../../bridge/fetch-whole.js";
import type { PriceSnapshot } from "../../../bridge/records/prices.js";
import { getAssetsFor, type ZanoAsset } from "../../../bridge/zano-assets.js";
import { toFiniteNumber } from "../../lib/amounts/confirmations.js";
import { createLogger } from "../../lib/logger.js";
import { readItem, writeItem } from "../../lib/page/page-storage.js";

/** By ticker. */
export type PriceMap = Record<string, PriceSnapshot>;

const CACHE_KEY = "zano_wallet_last_prices_v3";
const CACHE_MAX_AGE_MS = 15 * 60_000;
const REQUEST_TIMEOUT_MS = 8000;

const log = createLogger("prices");
let prices: PriceMap | null = null;
let isLoaded = false;
let initialLoad: Promise<PriceMap | null> | undefined;
let request: Promise<PriceMap> | undefined;
/** The bridge-wrapped coins that are still without a price. */
const unpriced = new Set(getAssetsFor("price"));

/** All prices, fetched once. Null when nothing usable is known; the next call then tries again. */
export async function fetchInitialPrices(): Promise<PriceMap | null> {
  if (isLoaded) return prices;
  initialLoad ??= load().finally(() => {
    initialLoad = undefined;
  });
  return initialLoad;
}

/** All prices with the new ones, or null when there is none. */
export async function refreshZanoPrice(): Promise<PriceMap | null> {
  const fresh = await fetchPrices();
  return Object.keys(fresh).length ? merge(fresh) : null;
}

async function load(): Promise<PriceMap | null> {
  if (!(await refreshZanoPrice())) prices ??= readCache();
  isLoaded = prices !== null;
  if (!isLoaded) log.warn("no prices available");
  return prices;
}

function fetchPrices(): Promise<PriceMap> {
  request ??= requestPrices().finally(() => {
    request = undefined;
  });
  return request;
}

async function requestPrices(): Promise<PriceMap> {
  const fresh: PriceMap = {};
  const askZano = async () => {
    const price = await zano.priceZano().catch(() => null);
    if (price) fresh.ZANO = price;
  };
  const askAsset = async (asset: ZanoAsset) => {
    const price = await fetchAssetPrice(asset.id);
    if (!price) return;
    fresh[asset.ticker] = price;
    unpriced.delete(asset);
  };
  await Promise.all([askZano(), ...Array.from(unpriced, askAsset)]);
  return fresh;
}

async function fetchAssetPrice(assetId: string): Promise<PriceSnapshot | null> {
  try {
    const address = `${ZANO_EXPLORER_URL}/api/price?asset_id=${assetId}`;
    const response = await fetchWhole(address, { timeoutMs: REQUEST_TIMEOUT_MS });
    if (!response.ok) throw new Error(`HTTP ${response.status}`);
    const { success, data } = (await response.json()) as {
      success?: boolean;
      data?: { usd?: unknown; usd_24h_change?: unknown };
    };
    const usd = toFiniteNumber(data?.usd) ?? 0;
    if (success !== true || usd <= 0) throw new Error("no price");
    const changePct24 = toFiniteNumber(data?.usd_24h_change);
    return { usd, changePct24, source: "explorer", quoteCurrency: "USD", fetchedAt: Date.now() };
  } catch (error) {
    log.debug("no price for asset", assetId.slice(0, 8), error);
    return null;
  }
}

function merge(fresh: PriceMap): PriceMap {
  prices = withStablecoin({ ...(prices ?? readCache()), ...fresh });
  writeItem(CACHE_KEY, JSON.stringify(prices));
  return prices;
}

function withStablecoin(known: PriceMap): PriceMap {
  const terms = { source: "explorer", quoteCurrency: "USD", fetchedAt: Date.now() } as const;
  return { ...known, qUSD: { usd: 1, changePct24: 0, ...terms } };
}

/** The last prices written down, while they are fresh. */
function readCache(): PriceMap | null {
  let stored: PriceMap;
  try {
    stored = JSON.parse(readItem(CACHE_KEY)) as PriceMap;
  } catch {
    return null;
  }
  const fresh = Object.entries(stored ?? {}).filter(
    ([ticker, price]) =>
      ticker !== "qUSD" && price?.usd > 0 && Date.now() - price.fetchedAt <= CACHE_MAX_AGE_MS,
  );
  return fresh.length ? withStablecoin(Object.fromEntries(fresh)) : null;
}
