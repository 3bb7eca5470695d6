// Parses transactions from a server or from disk, for signing and sending.
import type { ParsedTx } from "../model.js";
import { type RawTransaction, readRawTransaction } from "../raw-transaction.js";
import { TxPlanError } from "./error.js";

/**
 * Parses what should be the hex of exactly one transaction. The id is computed from the bytes, so the outputs
 * are sure to be those of the transaction with that id.
 */
export function parseRawTx(hex: unknown): ParsedTx {
  const { txid, inputs, outputs } = read(hex);
  return {
    txid,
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
