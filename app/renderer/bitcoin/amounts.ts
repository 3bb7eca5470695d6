// Formats amounts for the Bitcoin page.
import { atomicToDisplayString } from "../lib/amounts/currency.js";
import { approxWorth } from "../lib/amounts/dollars.js";

export const BTC_DECIMALS = 8;
export const SATS_PER_BTC = 10 ** BTC_DECIMALS;

/** With all decimals, but no trailing zeros. */
export function formatBtc(satoshis: bigint): string {
  return atomicToDisplayString(satoshis, BTC_DECIMALS);
}

/** Anything but a whole number counts as 0. */
export function toSatBig(value: string | number | null | undefined): bigint {
  const text = String(value ?? 0).trim();
  return /^\d+$/.test(text) ? BigInt(text) : 0n;
}

/** "≈ $1,234.50", or "" without a price. */
export function describeUsd(satoshis: bigint, priceUsd: number | null): string {
  return approxWorth(satoshis, BTC_DECIMALS, priceUsd);
}

/** "0.0000141 BTC (1,410 sats · ≈ $1.41)" */
export function describeFee(feeSat: bigint, priceUsd: number | null): string {
  const details = [`${feeSat.toLocaleString("en-US")} sats`, describeUsd(feeSat, priceUsd)];
  return `${formatBtc(feeSat)} BTC (${details.filter(Boolean).join(" · ")})`;
}
