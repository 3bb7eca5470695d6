// The public source of dollar prices, and how long one of its prices holds.
import { COINGECKO_URL } from "../../../bridge/build-settings.js";
import { fetchWhole } from "../../../bridge/fetch-whole.js";
import { toFiniteNumber } from "./confirmations.js";

export interface Price {
  usd: number;
  /** In epoch milliseconds; 0 for one that was stored without its time. */
  at: number;
}

const REQUEST_TIMEOUT_MS = 8000;
/** Dollars are turned into coins only at a price that is no older. */
const RECENT_MS = 15 * 60_000;
/** So that a price rarely gets too old while somebody types. */
const RENEW_AFTER_MS = 5 * 60_000;

/** The prices of what the source knows and has a price for, by the names that it was asked for. */
export async function fetchPrices(
  path: string,
  parameters: Record<string, string>,
): Promise<Map<string, Price>> {
  const query = new URLSearchParams({ ...parameters, vs_currencies: "usd" });
  const address = `${COINGECKO_URL}/api/v3/simple/${path}?${query}`;
  const response = await fetchWhole(address, { timeoutMs: REQUEST_TIMEOUT_MS });
  if (!response.ok) throw new Error(`HTTP ${response.status}`);
  const answer = Object.entries(Object((await response.json()) as unknown) as object);
  const at = Date.now();
  return new Map(
    answer.flatMap(([name, value]) => {
      const price = readPrice(value);
      return price ? [[name, { ...price, at }]] : [];
    }),
  );
}

/** Null for what is none. */
export function readPrice(value: unknown): Price | null {
  const { usd, at } = Object(value) as Partial<Record<keyof Price, unknown>>;
  const dollars = toFiniteNumber(usd) ?? 0;
  return dollars > 0 ? { usd: dollars, at: toFiniteNumber(at) ?? 0 } : null;
}

/** Good enough to reckon with what is paid. */
export function isRecent(price: Price): boolean {
  return isYounger(price.at, RECENT_MS);
}

export function isToBeRenewed(price: Price): boolean {
  return !isYounger(price.at, RENEW_AFTER_MS);
}

/** A clock that was set back tells no age. */
export function isYounger(moment: number, limitMs: number): boolean {
  const age = Date.now() - moment;
  return age >= 0 && age < limitMs;
}
