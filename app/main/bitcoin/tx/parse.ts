// Transactions that come from outside, from a server or from the disk, for what is signed and sent.
import type { ParsedTx } from "../model.js";
import { type RawTransaction, readRawTransaction } from "../raw-transaction.js";
import { TxPlanError } from "./error.js";

/**
 * Reads what should be the hex of one whole transaction. Its id is computed from its bytes, so the outputs in
 * the answer are those that the id stands for.
 */
export function parseRawTx(hex: unknown): ParsedTx {
  const { txid, bytes, inputs, outputs } = read(hex);
  return {
    txid,
    bytes: Uint8Array.from(bytes),
    inputs: inputs.map(({ txid, vout }) => ({ txid, vout })),
    outputs: outputs.map(({ amount, script }) => ({ amount, script: Uint8Array.from(script) })),
  };
}

function read(hex: unknown): RawTransaction {
  try {
    return readRawTransaction(hex);
  } catch {
    throw new TxPlanError("bad-tx", "Not a transaction");
  }
}
