import { RawTx } from "@scure/btc-signer";
import type { RawInput } from "@scure/btc-signer/script.js";
import type { DecodedTx } from "../model.js";
import { badAnswer } from "./answers.js";

const PUBLIC_KEY_BYTES = 33;

/** Takes the server's word for which transaction it is. */
export function decodeRawTx(hex: unknown): DecodedTx {
  try {
    const { inputs, outputs, witnesses } = RawTx.decode(Buffer.from(hex as string, "hex"));
    return {
      inputs: inputs.map((input: ReturnType<typeof RawInput.decode>, index: number) => ({
        txid: toHex(input.txid),
        vout: input.index,
        ...shownKey(input.finalScriptSig, witnesses?.[index]),
      })),
      outputs: outputs.map(({ amount, script }: { amount: bigint; script: Uint8Array }) => ({
        scriptHex: toHex(script),
        valueSat: amount,
      })),
    };
  } catch {
    throw badAnswer("The server sent a transaction that cannot be read");
  }
}

/** Whoever spends a coin of one key, of any kind, ends with that key's public half. */
function shownKey(scriptSig: Uint8Array, witness: readonly Uint8Array[] = []) {
  const last = witness.at(-1) ?? scriptSig;
  return last.length > 0 ? { shownKey: toHex(last.subarray(-PUBLIC_KEY_BYTES)) } : {};
}

function toHex(bytes: Uint8Array): string {
  return Buffer.from(bytes.buffer, bytes.byteOffset, bytes.length).toString("hex");
}
