// What the receipt of a mined transaction says about it.
import { hexToBigInt } from "../amounts.js";
import type { PendingTx } from "../model.js";
import { TRANSFER_TOPIC } from "../tokens/erc20.js";
import type { Settlement } from "./settle.js";

export function readReceipt(
  receipt: object,
  { kind }: Pick<PendingTx, "kind">,
): Settlement & { to: "confirmed" | "failed" } {
  const fields = receipt as Record<string, unknown>;
  const { status, blockNumber, gasUsed, effectiveGasPrice, logs } = fields;
  const hasFailed =
    String(status).toLowerCase() === "0x0" || (kind === "token" && hasNoTransfer(logs));
  const feeWei = (readHex(gasUsed) ?? 0n) * (readHex(effectiveGasPrice) ?? 0n);
  const block = readHex(blockNumber);
  return {
    to: hasFailed ? "failed" : "confirmed",
    ...(block !== null && { blockNumber: Number(block) }),
    ...(feeWei > 0n && { feeWei: String(feeWei) }),
  };
}

/** A token can refuse a payment without failing the transaction. */
function hasNoTransfer(logs: unknown): boolean {
  if (!Array.isArray(logs)) return false;
  return !(logs as { topics?: unknown[] }[]).some(
    ({ topics }) => String(topics?.[0]).toLowerCase() === TRANSFER_TOPIC,
  );
}

function readHex(value: unknown): bigint | null {
  try {
    return hexToBigInt(value);
  } catch {
    return null;
  }
}
