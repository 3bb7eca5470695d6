// Amounts as the Ethereum page writes and reads them.
import { atomicToDisplayString } from "../lib/amounts/currency.js";
import { groupThousands } from "../lib/send/send-amount.js";

export const ETH_DECIMALS = 18;

/** The most that is shown. What is sent is never rounded. */
const DISPLAY_DECIMALS = 8;
const HOLDING_DISPLAY_DECIMALS = 6;
/** Commas would only make a longer figure harder to fit in. */
const MAX_GROUPED_DIGITS = 15;

export function formatEth(wei: bigint | string): string {
  return formatUnitsAtomic(wei, ETH_DECIMALS);
}

/** For what is paid at most: never less than that. */
export function formatMaxEth(wei: bigint | string): string {
  const step = 10n ** BigInt(ETH_DECIMALS - DISPLAY_DECIMALS);
  return formatEth(((BigInt(wei) + step - 1n) / step) * step);
}

export function formatUnitsAtomic(amount: bigint | string, decimals: number): string {
  return atomicToDisplayString(amount, decimals, Math.min(decimals, DISPLAY_DECIMALS));
}

/** What an account holds, for a glance, and the figure that it stands for. */
export function formatTokenHolding(
  amount: bigint,
  decimals: number,
): { text: string; exact: string } {
  const exact = formatUnitsAtomic(amount, decimals);
  const places = Math.min(decimals, HOLDING_DISPLAY_DECIMALS);
  const rounded = atomicToDisplayString(amount, decimals, places);
  const isLong = exact.split(".")[0]!.length > MAX_GROUPED_DIGITS;
  // Little is not nothing.
  return { text: isLong || rounded === "0" ? exact : groupThousands(rounded), exact };
}
