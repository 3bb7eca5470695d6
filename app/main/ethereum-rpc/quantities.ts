// Numbers as requests and answers carry them.

export function hexToBigInt(value: unknown): bigint {
  if (typeof value === "string" && /^0x[0-9a-fA-F]+$/.test(value)) return BigInt(value);
  throw new Error("Invalid hex quantity");
}

export function bigIntToHex(value: bigint): string {
  if (value < 0n) throw new RangeError("A hex quantity must not be negative");
  return `0x${value.toString(16)}`;
}
