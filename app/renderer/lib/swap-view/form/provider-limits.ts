// Applies the providers' limits to an amount to send.
import type { SwapQuoteRow } from "../../../../contract/records/swap.js";
import { exceedsBy } from "../../swap/amounts.js";
import type { GoodQuote } from "../../swap/quote-rows.js";
import { ceilingOf, isAboveCeiling, isBelowMin } from "./start-check.js";

/** Quotes that accept the amount stay in front. The others follow, those with the nearest limit first. */
export function sortByLimits(
  rows: readonly GoodQuote[],
  sendOf: (row: GoodQuote) => string,
): GoodQuote[] {
  const missOf = (row: GoodQuote) => {
    const send = sendOf(row);
    if (isBelowMin(row, send)) return row.min / Number(send);
    return isAboveCeiling(row, send) ? Number(send) / row.max : 1;
  };
  return rows.toSorted((a, b) => missOf(a) - missOf(b));
}

/** The most that any provider accepts; "" if one accepts the whole amount, or none accepts any. */
export function findReducedAmount(answer: readonly SwapQuoteRow[], send: string): string {
  const offers = answer.filter(({ ok }) => ok);
  if (!offers.length || !offers.every((row) => isAboveCeiling(row, send))) return "";
  // A provider that has refused this amount may still have the highest limit.
  const limits = answer.filter((row) => isAboveCeiling(row, send)).map(ceilingOf);
  return limits.reduce((most, limit) => (exceedsBy(limit, most, 0) ? limit : most));
}
