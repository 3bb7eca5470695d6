// The dollar price of one coin, from a public source.
import { COINGECKO_URL } from "../../../bridge/build-settings.js";
import { fetchWhole } from "../../../bridge/fetch-whole.js";
import { createListeners } from "../listeners.js";
import { createLogger } from "../logger.js";
import { readItem, writeItem } from "../page/page-storage.js";
import { toFiniteNumber } from "./confirmations.js";

interface CoinPriceOptions {
  /** The source's name for the coin, as "bitcoin". */
  coin: string;
  storageKey: string;
}

interface Price {
  usd: number;
  /** In epoch milliseconds; 0 for one that was stored without its time. */
  at: number;
}

const REQUEST_TIMEOUT_MS = 8000;
/** Dollars are turned into coins only at a price that is no older. */
const RECENT_MS = 15 * 60_000;
/** So that a price rarely gets too old while somebody types. */
const RENEW_AFTER_MS = 5 * 60_000;

const log = createLogger("prices");

export function createCoinPrice({ coin, storageKey }: CoinPriceOptions) {
  const listeners = createListeners("prices");
  let price = readStored(storageKey);
  let request: Promise<void> | undefined;

  const isYounger = (limitMs: number) => {
    const age = Date.now() - (price?.at ?? 0);
    // A clock that was set back tells no age.
    return age >= 0 && age < limitMs;
  };

  /** Never fails. The price stays as it is when there is no newer one to be had. */
  async function load(): Promise<void> {
    if (price && isYounger(RENEW_AFTER_MS)) return;
    request ??= renew().finally(() => {
      request = undefined;
    });
    return request;
  }

  async function renew(): Promise<void> {
    try {
      price = { usd: await fetchPrice(coin), at: Date.now() };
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
    getRecentPriceUsd: () => (price && isYounger(RECENT_MS) ? price.usd : null),
    load,
    /** Called whenever there is another price. */
    onChange: listeners.add,
  };
}

async function fetchPrice(coin: string): Promise<number> {
  const address = `${COINGECKO_URL}/api/v3/simple/price?ids=${coin}&vs_currencies=usd`;
  const response = await fetchWhole(address, { timeoutMs: REQUEST_TIMEOUT_MS });
  if (!response.ok) throw new Error(`HTTP ${response.status}`);
  const answer = (await response.json()) as Record<string, { usd?: unknown } | undefined> | null;
  const usd = toFiniteNumber(answer?.[coin]?.usd) ?? 0;
  if (usd <= 0) throw new Error("no price");
  return usd;
}

function readStored(storageKey: string): Price | null {
  try {
    const stored = JSON.parse(readItem(storageKey)) as Partial<Record<keyof Price, unknown>> | null;
    const usd = toFiniteNumber(stored?.usd) ?? 0;
    return usd > 0 ? { usd, at: toFiniteNumber(stored?.at) ?? 0 } : null;
  } catch {
    return null;
  }
}
