// How much of an amount to send can stand. All amounts are decimal text, "" while there is none.
import { exceedsBy } from "../../swap/amounts.js";
import { maxInputString, swapShortfallNote } from "../../swap/spendable.js";
import { coinsOfText } from "./amount-text.js";
import type { FormReading, FormState } from "./form-reading.js";

/** The most that can be sent, as far as it is known. */
export function findMax({ holding, inner }: FormReading): string {
  const limit = coinsOfText(inner?.max ?? "");
  if (!holding) return limit;
  const own = coinsOfText(maxInputString(holding.maxAtomic, holding.decimals));
  return own && limit && exceedsBy(own, limit, 0) ? limit : own;
}

/** The most that can be sent, where an amount above it gives way. */
export function findExceededMax(state: FormState, reading: FormReading): string {
  const { typed, inner } = reading;
  if (!typed || state.side !== "send") return "";
  // The fee or the price may have moved since "MAX" was pressed.
  const max = inner || state.isMax ? findMax(reading) : "";
  return max && exceedsBy(typed, max, 0) ? max : "";
}

/** What to send instead of an amount that is too much for every provider. */
export function findReduction(state: FormState, { typed, holding, reduced }: FormReading): string {
  // What the wallet can't pay isn't rewritten: the user is told.
  const isCovered = !swapShortfallNote(typed, holding ?? undefined);
  return isCovered && !state.isTyping ? reduced : "";
}
