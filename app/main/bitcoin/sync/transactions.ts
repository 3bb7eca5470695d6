import type { DecodedTx } from "../model.js";
import { type RawTransaction, readRawTransaction } from "../raw-transaction.js";
import { badAnswer } from "./answers.js";

const PUBLIC_KEY_BYTES = 33;
/** No address stands for a longer script, so nothing is ever looked for in one. */
const MAX_ADDRESS_SCRIPT_BYTES = 42;

/** Reads a server's answer to the question for a transaction, and keeps what the wallet compares. */
export function decodeRawTx(hex: unknown, txid: string): DecodedTx {
  const transaction = read(hex);
  // What is kept outlasts the server that sent it.
  if (transaction.txid !== txid) {
    throw badAnswer("The server sent another transaction than the one asked for");
  }
  return {
    inputs: transaction.inputs.map(({ txid, vout, proof }) => ({
      txid,
      vout,
      ...(proof.length > 0 && {
        shownKey: proof.toString("hex", Math.max(0, proof.length - PUBLIC_KEY_BYTES)),
      }),
    })),
    outputs: transaction.outputs.map(({ amount, script }) => ({
      scriptHex: script.length > MAX_ADDRESS_SCRIPT_BYTES ? "" : script.toString("hex"),
      valueSat: amount,
    })),
  };
}

function read(hex: unknown): RawTransaction {
  try {
    return readRawTransaction(hex);
  } catch {
    throw badAnswer("The server sent a transaction that cannot be read");
  }
}
