// What the user reads about a payment that may need more coins than one transaction can combine.
import { atomicToDisplayString } from "../amounts/currency.js";
import { groupThousands } from "./send-amount.js";

const SHOWN_DIGITS = 3;

/** Returns a short figure, because the user may have to type it. */
export function roundDown(atomic: bigint): bigint {
  return atomic - (atomic % 10n ** BigInt(Math.max(String(atomic).length - SHOWN_DIGITS, 0)));
}

/** `sureAtomic` is an amount that one payment can carry. */
export function describeManyCoins(
  sureAtomic: bigint,
  decimalPoint: number,
  ticker: string,
): string {
  const sure = `${groupThousands(atomicToDisplayString(sureAtomic, decimalPoint))} ${ticker}`;
  return `Up to ${sure} is sure to go out at once, since this wallet holds many small coins. To join them, send that much to your own address first.`;
}
