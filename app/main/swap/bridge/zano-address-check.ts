// A deposit with a bad Zano address only fails after it was paid, so the bridge checks the address first. A
// check that gets no answer mustn't hold back a good deposit.
import { decodeZanoAddress } from "../../addresses/cn-address.js";
import { asRecord, asText, isRecord } from "../read-values.js";
import { type AskBridge, isSuccess, wordsOf } from "./transport.js";

export type ZanoAddressVerdict =
  | { valid: false }
  /** The address to name in the deposit; for an alias, the one behind it. */
  | { valid: true; address: string };

/** Null if the check couldn't be made. Never rejects. */
export async function verifyZanoAddress(
  ask: AskBridge,
  address: string,
): Promise<ZanoAddressVerdict | null> {
  const request = { body: { address }, timeoutMs: 15_000 };
  const answer = await ask("/wallet-query-address", request).catch(() => null);
  if (!answer) return null;
  const { payload } = asRecord(answer.json);
  if (answer.status === 400) {
    console.warn("[bridge] refuses a Zano address:", JSON.stringify(wordsOf(answer.json)));
    return { valid: false };
  }
  if (!isSuccess(answer.status) || !isRecord(payload)) return null;
  // Only an alias is replaced by what it stands for. An address that the user entered mustn't be replaced by
  // another.
  const isAddress = decodeZanoAddress(address) !== null;
  return { valid: true, address: (!isAddress && asText(payload.address)) || address };
}
