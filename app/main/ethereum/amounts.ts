// Parses, checks and formats amounts of ether and tokens exactly. Each token defines its own number of
// decimals.

const ETH_DECIMALS = 18;
/** No balance or amount can be larger. */
export const MAX_UINT256 = 2n ** 256n - 1n;

const MAX_DECIMALS = 36;

/** Without `trim`, trailing zeros are kept. */
export function formatUnits(atomic: bigint, decimals = ETH_DECIMALS, { trim = true } = {}): string {
  assertDecimals(decimals);
  if (atomic < 0n) throw new Error("Atomic amount must not be negative");
  const digits = atomic.toString().padStart(decimals + 1, "0");
  const whole = digits.slice(0, digits.length - decimals);
  const decimalPart = digits.slice(digits.length - decimals);
  const fraction = trim ? decimalPart.replace(/0+$/, "") : decimalPart;
  return fraction ? `${whole}.${fraction}` : whole;
}

export function weiToEth(wei: bigint, options?: { trim?: boolean }): string {
  return formatUnits(wei, ETH_DECIMALS, options);
}

/** Rounds up to two digits, like "0.0013". */
export function roughEth(wei: bigint): string {
  const step = 10n ** BigInt(Math.max(String(wei).length - 2, 0));
  return weiToEth(((wei + step - 1n) / step) * step);
}

/** Checks an amount in the smallest unit that came from a page, an endpoint or a file. */
export function toAtomic(value: unknown): bigint {
  const atomic = readInteger(value);
  if (atomic < 0n) throw new Error("Atomic amount must not be negative");
  if (atomic > MAX_UINT256) throw new Error("Atomic amount exceeds the uint256 range");
  return atomic;
}

export function isDecimals(value: unknown): value is number {
  return Number.isInteger(value) && (value as number) >= 0 && (value as number) <= MAX_DECIMALS;
}

function assertDecimals(decimals: number): void {
  if (!isDecimals(decimals)) throw new Error(`Invalid token decimals: ${String(decimals)}`);
}

function readInteger(value: unknown): bigint {
  if (typeof value === "bigint") return value;
  if (typeof value === "number") {
    if (Number.isSafeInteger(value)) return BigInt(value);
    throw new Error("Atomic amount is not a safe integer");
  }
  const text = typeof value === "string" ? value.trim() : "";
  if (/^(?:0x[0-9a-fA-F]+|[0-9]+)$/.test(text)) return BigInt(text);
  throw new Error("Invalid atomic amount");
}
