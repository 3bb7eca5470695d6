// Dollar prices of the Zano page's assets.
import { ZANO_EXPLORER_URL } from "../../../contract/build-settings.js";
import { fetchWhole } from "../../../contract/fetch-whole.js";
import type { FetchedPrice, PriceSnapshot } from "../../../contract/records/prices.js";
import { getAssetsFor, type ZanoAsset } from "../../../contract/zano-assets.js";
import { toFiniteNumber } from "../../lib/amounts/confirmations.js";
import {
  checkAnswer,
  isRecent,
  isToBeRenewed,
  type KnownPrice,
  readPrice,
} from "../../lib/amounts/known-price.js";
import { createLogger } from "../../lib/logger.js";
import { readItem, writeItem } from "../../lib/page/page-storage.js";

/** Keyed by ticker. */
export type PriceMap = Record<string, KnownPrice<PriceSnapshot>>;

const CACHE_KEY = "zano_wallet_last_prices_v3";
const REQUEST_TIMEOUT_MS = 8000;

const log = createLogger("prices");
let prices = readStored();
let isLoaded = false;
let initialLoad: Promise<PriceMap | null> | undefined;
let request: Promise<PriceMap | null> | undefined;

/** All prices, fetched once. Null if nothing usable is known; the next call then tries again. */
export async function fetchInitialPrices(): Promise<PriceMap | null> {
  if (isLoaded) return prices;
  initialLoad ??= load().finally(() => {
    initialLoad = undefined;
  });
  return initialLoad;
}

/** Returns all prices, including the new ones, or null if there are no new ones. */
export function refreshZanoPrice(): Promise<PriceMap | null> {
  request ??= renew().finally(() => {
    request = undefined;
  });
  return request;
}

async function load(): Promise<PriceMap | null> {
  isLoaded = (await refreshZanoPrice()) !== null || Object.values(prices).some(isRecent);
  if (isLoaded) return (prices = withStablecoin(prices));
  log.warn("no prices available");
  return null;
}

async function renew(): Promise<PriceMap | null> {
  const due = getAssetsFor("price").filter(isDue);
  const fresh = await Promise.all([
    check("ZANO", zano.priceZano()),
    ...due.map(({ id, ticker }) => check(ticker, fetchAssetPrice(id))),
  ]);
  const news = Object.assign({}, ...fresh) as PriceMap;
  if (!Object.keys(news).length) return null;
  prices = withStablecoin({ ...prices, ...news });
  writeItem(CACHE_KEY, JSON.stringify(prices));
  return prices;
}

function isDue({ ticker }: ZanoAsset): boolean {
  const price = prices[ticker];
  return !price || isToBeRenewed(price);
}

async function check(ticker: string, asked: Promise<PriceSnapshot | null>): Promise<PriceMap> {
  const answer = await asked.catch(() => null);
  if (!answer) return {};
  const askOther = () => askOtherSource(ticker, answer);
  return { [ticker]: await checkAnswer(prices[ticker], answer, askOther) };
}

/** Market prices are checked against the swap forms' source, and the explorer's against the market. */
async function askOtherSource(
  ticker: string,
  { source }: PriceSnapshot,
): Promise<FetchedPrice | null | undefined> {
  // A wrapped coin is worth as much as the coin itself.
  const coin = ticker.replace(/X$/, "");
  if (source === "explorer") return zano.priceMarket(coin);
  return (await zano.priceTickers([coin])).prices[coin];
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

function withStablecoin(known: PriceMap): PriceMap {
  const terms = { source: "explorer", quoteCurrency: "USD", fetchedAt: Date.now() } as const;
  return { ...known, qUSD: { usd: 1, changePct24: 0, ...terms } };
}

/** The last saved prices. Those that aren't recent are only used to check the next ones. */
function readStored(): PriceMap {
  try {
    const stored = Object.entries(Object(JSON.parse(readItem(CACHE_KEY))) as PriceMap);
    return Object.fromEntries(
      stored.flatMap(([ticker, value]) => {
        const price = ticker === "qUSD" ? null : readPrice(value);
        const fetchedAt = price && isRecent(price) ? price.fetchedAt : 0;
        return price ? [[ticker, { ...value, ...price, fetchedAt }]] : [];
      }),
    );
  } catch {
    return {};
  }
}
