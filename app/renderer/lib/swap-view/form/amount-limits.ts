// The limits of the amount to send. All amounts are decimal strings, "" while there is none.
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

/** The most that can be sent, if the typed amount is above it and has to be replaced; otherwise "". */
export function findExceededMax(state: FormState, reading: FormReading): string {
  const { typed, inner } = reading;
  if (!typed || state.side !== "send") return "";
  // The fee or the price may have changed since "MAX" was pressed.
  const max = inner || state.isMax ? findMax(reading) : "";
  return max && exceedsBy(typed, max, 0) ? max : "";
}

/** What to send instead of an amount that is too large for every provider. */
export function findReduction(state: FormState, { typed, holding, reduced }: FormReading): string {
  // An amount that the wallet can't pay isn't replaced: the user is told instead.
  const isCovered = !swapShortfallNote(typed, holding ?? undefined);
  return isCovered && !state.isTyping ? reduced : "";
}
