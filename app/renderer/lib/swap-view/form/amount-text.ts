// Converts the texts of the form's amount fields to amounts in coins and back. Amounts are decimal strings, ""
// while there is none.
import {
  atomicToDisplayString,
  describeMistake,
  parseAmountToAtomic,
  withDecimalPoint,
} from "../../amounts/currency.js";
import { readSendAmount, toDollars } from "../../send/send-amount.js";
import { plainDecimal } from "../../swap/amounts.js";
import { FIELD_DECIMALS } from "../../swap/spendable.js";

const AMOUNT_IN_THE_MAKING = /^\d*\.?\d*$/;
/** More decimals than any asset has. */
const EXACT_DECIMALS = 36;

/**
 * Cuts off surplus decimals. A comma stays as typed: if it became a dot at once, "1,000" would end up as 1.
 * A text that isn't an amount stays too, so that the user can be told what is wrong with it: "20/5" without the wrong
 * character would be ten times as much as 20.5.
 */
export function editAmount(typed: string, decimals: number): string {
  const text = typed.trim();
  if (describeUnreadable(text)) return text;
  const point = text.search(/[.,]/);
  return point < 0 ? text : text.slice(0, point + 1 + decimals);
}

/** Returns why a text isn't an amount, or "". */
export function describeUnreadable(text: string): string {
  if (AMOUNT_IN_THE_MAKING.test(withDecimalPoint(text))) return "";
  return describeMistake(text);
}

/** Cuts off decimals that the field can't hold. */
export function coinsOfText(text: string): string {
  const atomic = parseAmountToAtomic(withDecimalPoint(text), FIELD_DECIMALS);
  return plainDecimal(atomicToDisplayString(atomic, FIELD_DECIMALS));
}

export function coinsOfDollars(text: string, priceUsd: number | null): string {
  const reading = readSendAmount({ text, usdMode: true, decimalPoint: FIELD_DECIMALS, priceUsd });
  return reading.ok ? atomicToDisplayString(reading.atomic, FIELD_DECIMALS) : "";
}

/** Never more than the coins are worth. */
export function dollarsOfCoins(coins: string, priceUsd: number): string {
  if (!coins) return "";
  return toDollars(parseAmountToAtomic(coins, EXACT_DECIMALS), EXACT_DECIMALS, priceUsd);
}

/** Rounds an estimate for its field: the larger the amount, the fewer its decimals. */
export function roundForField(coins: string): string {
  if (!coins) return "";
  const atomic = parseAmountToAtomic(coins, EXACT_DECIMALS);
  return atomicToDisplayString(atomic, EXACT_DECIMALS, decimalsFor(coins));
}

/** Rounds a limit down, so that it still holds once it has been written into a field. */
export function floorForField(limit: number): string {
  const coins = plainDecimal(limit);
  const decimals = decimalsFor(coins);
  return plainDecimal(atomicToDisplayString(parseAmountToAtomic(coins, decimals), decimals));
}

function decimalsFor(coins: string): number {
  if (Number(coins) >= 1000) return 2;
  return Number(coins) >= 1 ? 4 : FIELD_DECIMALS;
}
