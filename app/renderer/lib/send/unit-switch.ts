// Converts the typed amount when the user switches its unit between dollars and coins.
import { atomicToDisplayString } from "../amounts/currency.js";
import { readSendAmount, toDollars, type AmountField } from "./send-amount.js";
import type { TypedAmount } from "./typed-amount.js";

export function createUnitSwitch(toField: (typed: TypedAmount) => AmountField) {
  let last: TypedAmount = { text: "", usdMode: false };

  /** Returns the amount in the other unit, or "" if it can't be converted. */
  function convert(typed: TypedAmount): string {
    const earlier = last;
    last = typed;
    // A conversion rounds, and converting its result back would change what the user typed.
    const isResult =
      typed.text && earlier.usdMode !== typed.usdMode && describe(toField(earlier)) === typed.text;
    return isResult ? earlier.text : describe(toField(typed));
  }

  return convert;
}

function describe(field: AmountField): string {
  const reading = readSendAmount(field);
  if (!reading.ok || !field.priceUsd) return "";
  return field.usdMode
    ? atomicToDisplayString(reading.atomic, field.decimalPoint)
    : toDollars(reading.atomic, field.decimalPoint, field.priceUsd);
}
