// Texts that this application keeps in the open wallet. The wallet program saves them together with the wallet.
import { isAnswered } from "../../request-errors.js";
import { walletRpcCall } from "../rpc/calls.js";

const NO_ATTRIBUTE = /attribute not found/i;

/** "" if the wallet has none. */
export async function readAttribute(key: string, timeoutMs?: number): Promise<string> {
  try {
    const call = { method: "get_attribute", params: { key }, timeoutMs };
    const { result } = await walletRpcCall(call);
    return (result as { value: string }).value;
  } catch (error) {
    if (isAnswered(error) && NO_ATTRIBUTE.test((error as Error).message)) return "";
    throw error;
  }
}

export async function writeAttribute(key: string, value: string): Promise<void> {
  await walletRpcCall({ method: "set_attribute", params: { key, value } });
}
