// Formats amounts for the Monero page.
import { atomicToDisplayString } from "../lib/amounts/currency.js";
import { approxWorth } from "../lib/amounts/dollars.js";
import { groupThousands } from "../lib/send/send-amount.js";
import { XMR, XMR_DISPLAY_DECIMALS } from "./constants.js";

type Amount = bigint | number | string;

const DISPLAY_FLOOR = `<0.${"1".padStart(XMR_DISPLAY_DECIMALS, "0")}`;

/** Rounded for display, but a small amount never shows as 0. */
export function formatXmr(atomic: Amount): string {
  const text = atomicToDisplayString(atomic, XMR.decimalPoint, XMR_DISPLAY_DECIMALS);
  const isLittle = /^-?0$/.test(text) && BigInt(atomic) !== 0n;
  return isLittle ? text.replace("0", DISPLAY_FLOOR) : groupThousands(text);
}

/** With all decimals, for amounts that are typed, paid or quoted exactly. */
export function formatXmrExact(atomic: Amount): string {
  return atomicToDisplayString(atomic, XMR.decimalPoint);
}

/** "≈ $1,234.50", or "" without a price. */
export function describeUsd(atomic: bigint, priceUsd: number | null): string {
  return approxWorth(atomic, XMR.decimalPoint, priceUsd);
}
