// Which price counts. A source is wrong now and then, and a payment typed in dollars would be wrong by as much.
import type { FetchedPrice } from "../../../contract/records/prices.js";
import { toFiniteNumber } from "./confirmations.js";

/** `fetchedAt` is 0 for one that was stored without its time. */
export type Price = FetchedPrice;

/** The last price that counts. */
export type KnownPrice<Answer extends Price = Price> = Answer & {
  /** The latest answer, while it is too far from that price to be believed. */
  doubted?: Price & { since: number };
};

/** A larger move takes a second answer. */
const MAX_MOVE_RATIO = 1 / 3;
/** Two answers from one source within this time may come from the same cache. */
const AGREEMENT_GAP_MS = 15 * 60_000;
/** Dollars are turned into coins only at a price that is no older. */
const RECENT_MS = 15 * 60_000;
const DAY_MS = 24 * 60 * 60_000;
/** So that a price rarely gets too old while somebody types. */
const RENEW_AFTER_MS = 5 * 60_000;
export const RECHECK_AFTER_MS = 60_000;

/** Believes what is near the last price, or near an answer that has been doubted for long enough. */
export function takeAnswer<Answer extends Price>(
  known: KnownPrice<Answer> | null | undefined,
  answer: Answer,
): KnownPrice<Answer> {
  if (!known || isNear(answer, known)) return answer;
  const { doubted } = known;
  const isRepeated = doubted && isNear(answer, doubted);
  // The clock may have been set back.
  const since = Math.min(isRepeated ? doubted.since : Infinity, answer.fetchedAt);
  if (answer.fetchedAt - since >= AGREEMENT_GAP_MS) return answer;
  return { ...known, doubted: { usd: answer.usd, fetchedAt: answer.fetchedAt, since } };
}

/** As `takeAnswer`, and has another source decide at once where it can. */
export async function checkAnswer<Answer extends Price>(
  known: KnownPrice<Answer> | null | undefined,
  answer: Answer,
  askOther: () => Promise<Price | null | undefined>,
): Promise<KnownPrice<Answer>> {
  const price = takeAnswer(known, answer);
  if (!price.doubted) return price;
  const other = await askOther().catch(() => null);
  if (!other || !isRecent(other)) return price;
  if (isNear(answer, other)) return answer;
  const { usd, fetchedAt } = other;
  return isNear(other, price) ? { ...price, usd, fetchedAt, doubted: undefined } : price;
}

/** For dollars that are to be paid. */
export function getRecentUsd(price: KnownPrice | null | undefined): number | null {
  return price && !price.doubted && isRecent(price) ? price.usd : null;
}

/** For what an amount is worth today. */
export function getTodaysUsd(price: KnownPrice | null | undefined): number | null {
  return price && !price.doubted && isOfToday(price.fetchedAt) ? price.usd : null;
}

export function isOfToday(moment: number): boolean {
  return isYounger(moment, DAY_MS);
}

export function isRecent({ fetchedAt }: Price): boolean {
  return isYounger(fetchedAt, RECENT_MS);
}

export function isToBeRenewed({ fetchedAt, doubted }: KnownPrice): boolean {
  return doubted
    ? !isYounger(doubted.fetchedAt, RECHECK_AFTER_MS)
    : !isYounger(fetchedAt, RENEW_AFTER_MS);
}

/** Null for what is none. */
export function readPrice(value: unknown): KnownPrice | null {
  const stored = Object(value) as Record<string, unknown>;
  const usd = toFiniteNumber(stored.usd) ?? 0;
  if (usd <= 0) return null;
  // Earlier versions stored the time as `at`.
  const price = { usd, fetchedAt: toFiniteNumber(stored.fetchedAt ?? stored.at) ?? 0 };
  const doubted = readPrice(stored.doubted);
  if (!doubted) return price;
  const since = toFiniteNumber((stored.doubted as { since?: unknown }).since) ?? doubted.fetchedAt;
  return { ...price, doubted: { ...doubted, since } };
}

/** A clock that was set back tells no age. */
export function isYounger(moment: number, limitMs: number): boolean {
  const age = Date.now() - moment;
  return age >= 0 && age < limitMs;
}

/** For the user. */
export function describeDoubt(ticker: string): string {
  return `The dollar price of ${ticker} is being checked. Enter the amount in ${ticker}.`;
}

function isNear(price: Price, other: Price): boolean {
  return Math.abs(price.usd / other.usd - 1) <= MAX_MOVE_RATIO;
}
