// Formats amounts for the Ethereum page.
import { atomicToDisplayString } from "../lib/amounts/currency.js";
import { groupThousands } from "../lib/send/send-amount.js";

export const ETH_DECIMALS = 18;

/** The maximum for display. Payments are never rounded. */
const DISPLAY_DECIMALS = 8;
const HOLDING_DISPLAY_DECIMALS = 6;
/** In longer figures, commas would only take up space. */
const MAX_GROUPED_DIGITS = 15;

export function formatEth(wei: bigint | string): string {
  return formatUnitsAtomic(wei, ETH_DECIMALS);
}

/** Formats the most that is paid: rounds up, never down. */
export function formatMaxEth(wei: bigint | string): string {
  const step = 10n ** BigInt(ETH_DECIMALS - DISPLAY_DECIMALS);
  return formatEth(((BigInt(wei) + step - 1n) / step) * step);
}

/** Rounds up to two digits, like "0.0013". */
export function formatRoughEth(wei: bigint): string {
  const step = 10n ** BigInt(Math.max(String(wei).length - 2, 0));
  return atomicToDisplayString(((wei + step - 1n) / step) * step, ETH_DECIMALS);
}

export function formatUnitsAtomic(amount: bigint | string, decimals: number): string {
  return atomicToDisplayString(amount, decimals, Math.min(decimals, DISPLAY_DECIMALS));
}

/** A holding's amount, rounded for display, and the exact figure behind it. */
export function formatTokenHolding(
  amount: bigint,
  decimals: number,
): { text: string; exact: string } {
  const exact = formatUnitsAtomic(amount, decimals);
  const places = Math.min(decimals, HOLDING_DISPLAY_DECIMALS);
  const rounded = atomicToDisplayString(amount, decimals, places);
  const isLong = exact.split(".")[0]!.length > MAX_GROUPED_DIGITS;
  // A small amount must not show as 0.
  return { text: isLong || rounded === "0" ? exact : groupThousands(rounded), exact };
}
