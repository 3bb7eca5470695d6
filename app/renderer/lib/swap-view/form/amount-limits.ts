// How much of an amount to send can stand. All amounts are decimal text, "" while there is none.
import { exceedsBy } from "../../swap/amounts.js";
import { maxInputString, swapShortfallNote } from "../../swap/spendable.js";
import { coinsOfText } from "./amount-text.js";
import type { FormReading, FormState } from "./form-reading.js";
import { ceilingOf, isAboveCeiling } from "./start-check.js";

/** The most that can be sent, as far as it is known. */
export function findMax({ holding, inner }: FormReading): string {
  const limit = coinsOfText(inner?.max ?? "");
  if (!holding) return limit;
  const own = coinsOfText(maxInputString(holding.maxAtomic, holding.decimals));
  return own && limit && exceedsBy(own, limit, 0) ? limit : own;
}

/** What to put in place of a typed amount that is too much. */
export function findExceededLimit(state: FormState, reading: FormReading): string {
  const { typed, inner, holding, quote, isLoading } = reading;
  if (!typed || state.side !== "send") return "";
  // The fee or the price may have moved since "MAX" was pressed.
  const max = inner || state.isMax ? findMax(reading) : "";
  if (max && exceedsBy(typed, max, 0)) return max;
  // What the wallet can't pay isn't rewritten: the user is told.
  const isCovered = !swapShortfallNote(typed, holding ?? undefined);
  const canCut = quote && !isLoading && !state.isTyping && isCovered;
  return canCut && isAboveCeiling(quote, typed) ? ceilingOf(quote) : "";
}
