// Amounts as the Bitcoin page writes them.
import { atomicToDisplayString } from "../lib/amounts/currency.js";

export const BTC_DECIMALS = 8;

/** All decimals that there are, and no more. */
export function formatBtc(satoshis: bigint): string {
  return atomicToDisplayString(satoshis, BTC_DECIMALS);
}

/** What isn't a whole amount is 0. */
export function toSatBig(value: string | number | null | undefined): bigint {
  const text = String(value ?? 0).trim();
  return /^\d+$/.test(text) ? BigInt(text) : 0n;
}

/** "$1,234.50" */
export function USD_FMT(dollars: number): string {
  return `$${dollars.toLocaleString("en-US", { minimumFractionDigits: 2, maximumFractionDigits: 2 })}`;
}
