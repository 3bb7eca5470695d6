// Checks and formats satoshi amounts exactly.

const SATS_PER_BTC = 100_000_000n;
const BTC_DECIMALS = 8;
/** More will never exist. */
export const MAX_SATOSHIS = 21_000_000n * SATS_PER_BTC;

/** Without `trim`, trailing zeros are kept. */
export function satsToBtc(sats: bigint, { trim = true } = {}): string {
  if (sats < 0n) throw new Error("Satoshi amount must not be negative");
  const whole = sats / SATS_PER_BTC;
  const digits = (sats % SATS_PER_BTC).toString().padStart(BTC_DECIMALS, "0");
  const fraction = trim ? digits.replace(/0+$/, "") : digits;
  return fraction ? `${whole}.${fraction}` : `${whole}`;
}

/** Checks a satoshi amount that came from a page, a server or a file. */
export function toSats(value: unknown): bigint {
  const sats = readInteger(value);
  if (sats < 0n) throw new Error("Satoshi amount must not be negative");
  if (sats > MAX_SATOSHIS) throw new Error("Satoshi amount exceeds the supply cap");
  return sats;
}

function readInteger(value: unknown): bigint {
  if (typeof value === "bigint") return value;
  if (typeof value === "number") {
    if (Number.isSafeInteger(value)) return BigInt(value);
    throw new Error("Satoshi amount is not a safe integer");
  }
  const text = typeof value === "string" ? value.trim() : "";
  if (/^[0-9]+$/.test(text)) return BigInt(text);
  throw new Error("Invalid satoshi amount");
}
