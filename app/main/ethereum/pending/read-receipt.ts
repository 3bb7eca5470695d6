// What the receipt of a mined transaction says about it.
import { hexToBigInt } from "../../ethereum-rpc/quantities.js";
import type { PendingTx } from "../model.js";
import { isSameHex } from "../same-hex.js";
import { TRANSFER_TOPIC } from "../tokens/erc20.js";
import type { InBlock } from "./settle.js";

/** Null while no block holds it. */
export function readReceipt(receipt: unknown, { kind }: Pick<PendingTx, "kind">): InBlock | null {
  const fields = Object(receipt) as Record<string, unknown>;
  const { status, blockNumber, gasUsed, effectiveGasPrice, logs } = fields;
  const block = readHex(blockNumber);
  if (block === null) return null;
  const hasFailed =
    String(status).toLowerCase() === "0x0" || (kind === "token" && hasNoTransfer(logs));
  const feeWei = (readHex(gasUsed) ?? 0n) * (readHex(effectiveGasPrice) ?? 0n);
  return {
    to: hasFailed ? "failed" : "confirmed",
    blockNumber: Number(block),
    ...(feeWei > 0n && { feeWei: String(feeWei) }),
  };
}

/** A token can refuse a payment without failing the transaction. */
function hasNoTransfer(logs: unknown): boolean {
  if (!Array.isArray(logs)) return false;
  return !(logs as { topics?: unknown[] }[]).some(({ topics }) =>
    isSameHex(TRANSFER_TOPIC, topics?.[0]),
  );
}

function readHex(value: unknown): bigint | null {
  try {
    return hexToBigInt(value);
  } catch {
    return null;
  }
}
