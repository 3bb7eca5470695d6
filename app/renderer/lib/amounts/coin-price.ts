// The dollar price of one coin, from a public source.
import { createListeners } from "../listeners.js";
import { createLogger } from "../logger.js";
import { readItem, writeItem } from "../page/page-storage.js";
import {
  checkAnswer,
  getRecentUsd,
  getTodaysUsd,
  isToBeRenewed,
  isYounger,
  type KnownPrice,
  readPrice,
  RECHECK_AFTER_MS,
} from "./known-price.js";
import { fetchPrices } from "./price-source.js";

interface CoinPriceOptions {
  /** The source's name for the coin, such as "bitcoin". */
  coin: string;
  ticker: string;
  storageKey: string;
}

/** How often the price is checked while a wallet is open. */
const RENEW_GAP_MS = 60_000;

const log = createLogger("prices");

export function createCoinPrice({ coin, ticker, storageKey }: CoinPriceOptions) {
  const listeners = createListeners("prices");
  let price = readStored(storageKey);
  let request: Promise<void> | undefined;
  let renewedAt = 0;

  /** Never throws. If there is no newer price, the current one stays. */
  async function load(): Promise<void> {
    if (price && !isToBeRenewed(price)) return;
    request ??= renew().finally(() => {
      request = undefined;
      // The user can't do anything about a doubted price, so check it again automatically.
      if (price?.doubted) setTimeout(() => void load(), RECHECK_AFTER_MS);
    });
    return request;
  }

  /** For frequent callers, so that a wallet's value doesn't stay at its opening price. */
  function keepRecent(): void {
    if (isYounger(renewedAt, RENEW_GAP_MS)) return;
    renewedAt = Date.now();
    void load();
  }

  async function renew(): Promise<void> {
    try {
      const newer = (await fetchPrices("price", { ids: coin })).get(coin);
      if (!newer) throw new Error("no price");
      price = await checkAnswer(price, newer, () => zano.priceMarket(ticker));
    } catch (error) {
      return log.warn(`no new price for ${coin}:`, error);
    }
    writeItem(storageKey, JSON.stringify(price));
    listeners.tell();
  }

  return {
    /** For showing what an amount is worth. Null if today's price isn't known. */
    getPriceUsd: () => getTodaysUsd(price),
    /** For turning dollars into a payment. */
    getRecentPriceUsd: () => getRecentUsd(price),
    isPriceDoubted: () => Boolean(price?.doubted),
    load,
    keepRecent,
    /** Called whenever the price has changed. */
    onChange: listeners.add,
  };
}

function readStored(storageKey: string): KnownPrice | null {
  try {
    return readPrice(JSON.parse(readItem(storageKey)));
  } catch {
    return null;
  }
}
