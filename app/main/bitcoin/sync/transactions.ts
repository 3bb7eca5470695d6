import type { DecodedTx } from "../model.js";
import { type RawTransaction, readRawTransaction } from "../raw-transaction.js";
import { badAnswer } from "./answers.js";

const PUBLIC_KEY_BYTES = 33;
/** No address represents a longer script, so the wallet never looks for one. */
const MAX_ADDRESS_SCRIPT_BYTES = 42;
/** Exchanges and mining pools pay thousands of people in one transaction. */
const MANY_OUTPUTS = 100;
const BLANK = { scriptHex: "", valueSat: 0n };

/** Whether outputs with this script, as hex, matter to the wallet. */
export type IsWanted = (scriptHex: string) => boolean;

/** Parses a server's answer to a request for a transaction, and keeps what the wallet needs of it. */
export function decodeRawTx(hex: unknown, txid: string, isWanted: IsWanted): DecodedTx {
  const transaction = read(hex);
  // The result stays cached after the wallet has moved on to another server.
  if (transaction.txid !== txid) {
    throw badAnswer("The server sent another transaction than the one asked for");
  }
  const isShortened = transaction.outputs.length > MANY_OUTPUTS;
  return {
    inputs: transaction.inputs.map(({ txid, vout, proof }) => ({
      txid,
      vout,
      ...(proof.length > 0 && {
        shownKey: proof.toString("hex", Math.max(0, proof.length - PUBLIC_KEY_BYTES)),
      }),
    })),
    outputs: transaction.outputs.map(({ amount, script }) => {
      const scriptHex = script.length > MAX_ADDRESS_SCRIPT_BYTES ? "" : script.toString("hex");
      return isShortened && !isWanted(scriptHex) ? BLANK : { scriptHex, valueSat: amount };
    }),
    ...(isShortened && { isShortened }),
  };
}

/** Roughly the memory that it takes, in bytes. */
export function weigh({ inputs, outputs, isShortened }: DecodedTx): number {
  return inputs.length * 200 + outputs.length * (isShortened ? 8 : 120);
}

function read(hex: unknown): RawTransaction {
  try {
    return readRawTransaction(hex);
  } catch {
    throw badAnswer("The server sent a transaction that cannot be read");
  }
}
