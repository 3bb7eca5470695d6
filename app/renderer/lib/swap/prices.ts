// What a swap's amounts are worth: the dollar prices of coins that the page has no price of its own for.
import type { FetchedPrice } from "../../../contract/records/prices.js";
import { formatUsd } from "../amounts/dollars.js";
import {
  checkAnswer,
  getRecentUsd,
  isYounger,
  type KnownPrice,
  readPrice,
} from "../amounts/known-price.js";
import { createLogger } from "../logger.js";
import { readItem, writeItem } from "../page/page-storage.js";
import { isRecord } from "./read-values.js";

const STORAGE_KEY = "zuderud_eviduv_swap_prices";
/** A ticker with a price isn't looked up again sooner. */
const ASK_MIN_INTERVAL_MS = 60_000;

const log = createLogger("swap-prices");
/** Keyed by upper-case ticker. */
const prices = readStored();
const askedAt = new Map<string, number>();
let lookup: Promise<void> | undefined;

/** Null without a price from the last few minutes: a wrong figure would be worse than none. */
export function swapPriceUsd(ticker: string): number | null {
  const name = toName(ticker);
  if (name === "QUSD") return 1;
  return getRecentUsd(prices.get(name));
}

/** While a price is in doubt, dollars can't be converted into coins. Another answer has to confirm it first. */
export function isSwapPriceDoubted(ticker: string): boolean {
  return Boolean(prices.get(toName(ticker))?.doubted);
}

/** Returns whether `swapPriceUsd` has changed for any of the tickers. Never rejects. */
export async function ensureSwapPrices(tickers: readonly string[]): Promise<boolean> {
  const names = [...new Set(tickers.map(toName))];
  const before = names.map(swapPriceUsd);
  while (lookup) await lookup;
  const wanted = names.filter(isWanted);
  if (wanted.length > 0) {
    lookup = load(wanted).finally(() => {
      lookup = undefined;
    });
    await lookup;
  }
  return names.some((name, index) => swapPriceUsd(name) !== before[index]);
}

/** "≈ $1,234.50", or "" without an amount or a price. This is a rough figure, so it may pass through floating point. */
export function formatApproxUsd(amount: string | number, priceUsd: number | null): string {
  const dollars = Number(amount) * (priceUsd ?? 0);
  if (!Number.isFinite(dollars) || dollars <= 0) return "";
  return formatUsd(dollars, { isRough: true });
}

const toName = (ticker: string) => ticker.trim().toUpperCase();

function isWanted(name: string): boolean {
  if (!name || name === "QUSD") return false;
  const isFresh = isYounger(askedAt.get(name) ?? 0, ASK_MIN_INTERVAL_MS);
  return !isFresh || (swapPriceUsd(name) === null && !isSwapPriceDoubted(name));
}

async function load(names: string[]): Promise<void> {
  for (const name of names) askedAt.set(name, Date.now());
  try {
    const answer = await zano.priceTickers(names);
    const check = async ([name, price]: [string, FetchedPrice]) => {
      prices.set(name, await checkAnswer(prices.get(name), price, () => zano.priceMarket(name)));
    };
    await Promise.all(Object.entries(answer.prices).map(check));
    writeItem(STORAGE_KEY, JSON.stringify(Object.fromEntries(prices)));
  } catch (error) {
    log.debug("price lookup failed:", error);
  }
}

/** Gives a page figures to show before the first answer. */
function readStored(): Map<string, KnownPrice> {
  try {
    const stored: unknown = JSON.parse(readItem(STORAGE_KEY));
    const entries = Object.entries(isRecord(stored) ? stored : {});
    return new Map(
      entries.flatMap(([name, value]) => {
        const price = readPrice(value);
        return price ? [[name, price]] : [];
      }),
    );
  } catch {
    return new Map();
  }
}
