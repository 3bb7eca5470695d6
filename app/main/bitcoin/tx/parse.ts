// Reads transactions that come from outside: from a server, or from the disk.
import { createHash } from "node:crypto";
import { RawTx } from "@scure/btc-signer";
import type {
  RawInput as RawInputCoder,
  RawOutput as RawOutputCoder,
} from "@scure/btc-signer/script.js";
import { RawOldTx } from "@scure/btc-signer/script.js";
import type { ParsedTx } from "../model.js";
import { TxPlanError } from "./error.js";

type RawInput = ReturnType<typeof RawInputCoder.decode>;
type RawOutput = ReturnType<typeof RawOutputCoder.decode>;

/**
 * Reads what should be the hex of one whole transaction. Its id is computed from what was decoded, so the
 * outputs in the answer are those that the id stands for.
 */
export function parseRawTx(hex: unknown): ParsedTx {
  if (typeof hex !== "string" || !hex || hex.length % 2 || /[^0-9a-f]/i.test(hex)) {
    throw notATransaction();
  }
  const bytes = Uint8Array.from(Buffer.from(hex, "hex"));
  const decoded = decode(bytes);
  return {
    txid: transactionId(RawOldTx.encode(decoded)),
    bytes,
    inputs: decoded.inputs.map(({ txid, index }: RawInput) => ({ txid: toHex(txid), vout: index })),
    outputs: decoded.outputs.map(({ amount, script }: RawOutput) => ({ amount, script })),
  };
}

function decode(bytes: Uint8Array) {
  try {
    return RawTx.decode(bytes);
  } catch {
    throw notATransaction();
  }
}

/** Ids are displayed in the reverse order of their bytes. */
function transactionId(withoutWitnesses: Uint8Array): string {
  return toHex(sha256(sha256(withoutWitnesses)).reverse());
}

function sha256(bytes: Uint8Array): Buffer {
  return createHash("sha256").update(bytes).digest();
}

function toHex(bytes: Uint8Array): string {
  return Buffer.from(bytes).toString("hex");
}

function notATransaction(): TxPlanError {
  return new TxPlanError("bad-tx", "Not a transaction");
}
