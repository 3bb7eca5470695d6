// The limits of the amount to send. All amounts are decimal strings, "" while there is none.
import { exceedsBy } from "../../swap/amounts.js";
import { maxInputString, swapShortfallNote } from "../../swap/spendable.js";
import { coinsOfText } from "./amount-text.js";
import type { FormReading } from "./form-reading.js";
import { type FormState, writeSend } from "./form-state.js";

/** The most that can be sent, as far as it is known. For "MAX", that is what is sure to go out. */
export function findMax({ holding, inner }: FormReading, isMax = true): string {
  const limit = coinsOfText(inner?.max ?? "");
  if (!holding) return limit;
  const { decimals, maxAtomic, sureAtomic = maxAtomic } = holding;
  const own = coinsOfText(maxInputString(isMax ? sureAtomic : maxAtomic, decimals));
  return own && limit && exceedsBy(own, limit, 0) ? limit : own;
}

/** Replaces an amount that is too large by the most that can be sent, if the user needn't be asked. */
export function limitAmount(state: FormState, reading: FormReading): FormState {
  const { typed, inner, holding, reduced, price } = reading;
  // The fee or the price may have changed since "MAX" was pressed.
  const max = state.side === "send" && (inner || state.isMax) ? findMax(reading, state.isMax) : "";
  if (typed && max && exceedsBy(typed, max, 0)) return writeSend(state, max, price.from);
  // An amount that the wallet can't pay isn't replaced: the user is told instead.
  const isCovered = !swapShortfallNote(typed, holding ?? undefined);
  if (!reduced || !isCovered || state.isTyping) return state;
  return { ...writeSend(state, reduced, price.from), isReduced: true };
}
