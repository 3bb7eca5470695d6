import type { DepositToken } from "./tokens.js";

const MAX_SHOWN_LENGTH = 40;

/** Returns why this amount can't be deposited, or null if it can. */
export function amountProblem(
  amount: string | number,
  { symbol, decimals }: Pick<DepositToken, "symbol" | "decimals">,
): string | null {
  const text = String(amount);
  const units = readUnits(text, decimals);
  if (units !== null) return units > 0n ? null : "Enter an amount greater than zero.";
  if (!/^\d*\.\d+$/.test(text)) {
    return "The deposit amount is not a number the wallet can read. Enter it in digits, for example 125.5.";
  }
  const shown = text.length > MAX_SHOWN_LENGTH ? `${text.slice(0, MAX_SHOWN_LENGTH)}…` : text;
  return `${symbol} amounts have at most ${decimals} decimal places, and ${shown} has more. Round the amount to ${decimals} decimal places and try again.`;
}

/** Exact. Throws if the amount isn't a plain decimal number or has too many decimals. */
export function toUnits(amount: string | number, decimals: number): bigint {
  const units = readUnits(String(amount), decimals);
  if (units === null) throw new Error("Not an amount that the token can carry");
  return units;
}

/** Exact, without trailing zeros. */
export function fromUnits(units: bigint, decimals: number): string {
  const digits = String(units).padStart(decimals + 1, "0");
  return `${digits.slice(0, -decimals)}.${digits.slice(-decimals)}`.replace(/\.?0+$/, "");
}

function readUnits(text: string, decimals: number): bigint | null {
  const [, sign, whole = "", fraction = ""] = /^(-?)(\d*)(?:\.(\d*))?$/.exec(text) ?? [];
  const isExact = /^0*$/.test(fraction.slice(decimals));
  if (!(whole + fraction) || !isExact) return null;
  const units = BigInt(whole + fraction.slice(0, decimals).padEnd(decimals, "0"));
  return sign ? -units : units;
}
