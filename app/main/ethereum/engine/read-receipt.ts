// What the receipt of a mined transaction says about it.
import { hexToBigInt } from "../amounts.js";
import type { Settlement } from "./settle.js";

export function readReceipt(receipt: object): Settlement & { to: "confirmed" | "failed" } {
  const { status, blockNumber, gasUsed, effectiveGasPrice } = receipt as Record<string, unknown>;
  const feeWei = (readHex(gasUsed) ?? 0n) * (readHex(effectiveGasPrice) ?? 0n);
  const block = readHex(blockNumber);
  return {
    to: String(status).toLowerCase() === "0x0" ? "failed" : "confirmed",
    ...(block !== null && { blockNumber: Number(block) }),
    ...(feeWei > 0n && { feeWei: String(feeWei) }),
  };
}

function readHex(value: unknown): bigint | null {
  try {
    return hexToBigInt(value);
  } catch {
    return null;
  }
}
