// Decides which price to use. Sources are occasionally wrong, and a payment typed in dollars would be wrong by
// as much.
import type { FetchedPrice } from "../../../contract/records/prices.js";
import { toFiniteNumber } from "./confirmations.js";

export type Price = FetchedPrice;

/** The last trusted price. */
export interface KnownPrice extends Price {
  /** When it was fetched, if it now only serves to check the next answer. `fetchedAt` is 0 then. */
  retiredFrom?: number;
  /** The latest answer, if it is too far from the trusted price to be believed. */
  doubted?: Price & { since: number };
}

/** A larger change has to be confirmed by a second answer. */
const MAX_MOVE_RATIO = 1 / 3;
/** Two answers from one source within this time may come from the same cache. */
const AGREEMENT_GAP_MS = 15 * 60_000;
/** The maximum age of a price for turning dollars into coins. */
const RECENT_MS = 15 * 60_000;
const DAY_MS = 24 * 60 * 60_000;
/** Early enough that a price rarely gets too old while the user types. */
const RENEW_AFTER_MS = 5 * 60_000;
export const RECHECK_AFTER_MS = 60_000;

/**
 * Accepts an answer that is near the last price, or near one that has been in doubt for long enough. In between,
 * another source settles the doubt if it can. If it is silent, a price from the day before isn't enough for a doubt.
 */
export async function checkAnswer(
  known: KnownPrice | undefined,
  answer: Price,
  askOther: () => Promise<Price | null | undefined>,
): Promise<KnownPrice> {
  if (!known || isNear(answer, known)) return answer;
  const { doubted, retiredFrom = known.fetchedAt } = known;
  const isRepeated = doubted && isNear(answer, doubted);
  // The clock may have been set back.
  const since = Math.min(isRepeated ? doubted.since : Infinity, answer.fetchedAt);
  if (answer.fetchedAt - since >= AGREEMENT_GAP_MS) return answer;
  const other = await askOther().catch(() => null);
  if (other && isRecent(other)) {
    if (isNear(answer, other)) return answer;
    if (isNear(other, known)) return other;
  } else if (answer.fetchedAt - retiredFrom >= DAY_MS) {
    return answer;
  }
  return { ...known, doubted: { ...answer, since } };
}

export function retire({ usd, fetchedAt, retiredFrom = fetchedAt }: KnownPrice): KnownPrice {
  return { usd, fetchedAt: 0, retiredFrom };
}

/** The price for turning dollars into a payment. */
export function getRecentUsd(price: KnownPrice | null | undefined): number | null {
  return price && !price.doubted && isRecent(price) ? price.usd : null;
}

/** The price for showing what an amount is worth today. */
export function getTodaysUsd(price: KnownPrice | null | undefined): number | null {
  return price && !price.doubted && isOfToday(price.fetchedAt) ? price.usd : null;
}

export function isOfToday(moment: number): boolean {
  return isYounger(moment, DAY_MS);
}

function isRecent({ fetchedAt }: Price): boolean {
  return isYounger(fetchedAt, RECENT_MS);
}

export function isToBeRenewed({ fetchedAt, doubted }: KnownPrice): boolean {
  return doubted
    ? !isYounger(doubted.fetchedAt, RECHECK_AFTER_MS)
    : !isYounger(fetchedAt, RENEW_AFTER_MS);
}

/** Returns null if the value isn't a price. */
export function readPrice(value: unknown): KnownPrice | null {
  const stored = Object(value) as Record<string, unknown>;
  const usd = toFiniteNumber(stored.usd) ?? 0;
  if (usd <= 0) return null;
  const fetchedAt = toFiniteNumber(stored.fetchedAt) ?? 0;
  const retiredFrom = toFiniteNumber(stored.retiredFrom);
  const price = { usd, fetchedAt, ...(retiredFrom && { retiredFrom }) };
  const doubted = readPrice(stored.doubted);
  if (!doubted) return price;
  const since = toFiniteNumber((stored.doubted as { since?: unknown }).since) ?? doubted.fetchedAt;
  return { ...price, doubted: { ...doubted, since } };
}

/** False if the moment is in the future: after the clock was set back, the age is unknown. */
export function isYounger(moment: number, limitMs: number): boolean {
  const age = Date.now() - moment;
  return age >= 0 && age < limitMs;
}

/** A message for the user. */
export function describeDoubt(ticker: string): string {
  return `The dollar price of ${ticker} is being checked. Enter the amount in ${ticker}.`;
}

function isNear(price: Price, other: Price): boolean {
  return Math.abs(price.usd / other.usd - 1) <= MAX_MOVE_RATIO;
}
