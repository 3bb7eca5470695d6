// The dollar price of one coin, from a public source.
import { createListeners } from "../listeners.js";
import { createLogger } from "../logger.js";
import { readItem, writeItem } from "../page/page-storage.js";
import { fetchPrices, isRecent, isToBeRenewed, type Price, readPrice } from "./price-source.js";

interface CoinPriceOptions {
  /** The source's name for the coin, as "bitcoin". */
  coin: string;
  storageKey: string;
}

const log = createLogger("prices");

export function createCoinPrice({ coin, storageKey }: CoinPriceOptions) {
  const listeners = createListeners("prices");
  let price = readStored(storageKey);
  let request: Promise<void> | undefined;

  /** Never fails. The price stays as it is when there is no newer one to be had. */
  async function load(): Promise<void> {
    if (price && !isToBeRenewed(price)) return;
    request ??= renew().finally(() => {
      request = undefined;
    });
    return request;
  }

  async function renew(): Promise<void> {
    try {
      const newer = (await fetchPrices("price", { ids: coin })).get(coin);
      if (!newer) throw new Error("no price");
      price = newer;
    } catch (error) {
      return log.warn(`no new price for ${coin}:`, error);
    }
    writeItem(storageKey, JSON.stringify(price));
    listeners.tell();
  }

  return {
    /** Of any age: for hints. Null while none is known. */
    getPriceUsd: () => price?.usd ?? null,
    /** For what is paid. */
    getRecentPriceUsd: () => (price && isRecent(price) ? price.usd : null),
    load,
    /** Called whenever there is another price. */
    onChange: listeners.add,
  };
}

function readStored(storageKey: string): Price | null {
  try {
    return readPrice(JSON.parse(readItem(storageKey)));
  } catch {
    return null;
  }
}
