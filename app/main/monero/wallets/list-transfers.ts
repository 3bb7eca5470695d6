import type { JsonRpcReply, WalletRpcRequest } from "../../../contract/records/wallet-program.js";
import { refusalCodeOf } from "../../wallet-program/json-rpc.js";
import { walletRpcCall } from "../rpc/calls.js";
import { NODE_AWAY_CODE } from "../rpc/refusal-codes.js";

/** Without the node, the payments waiting in its pool can't be listed, but the rest of the history can. */
export async function listMoneroTransfers(request: WalletRpcRequest): Promise<JsonRpcReply> {
  try {
    return await walletRpcCall(request);
  } catch (error) {
    const params = request.params as { pool?: boolean } | undefined;
    if (refusalCodeOf(error) !== NODE_AWAY_CODE || !params?.pool) throw error;
    const reply = await walletRpcCall({ ...request, params: { ...params, pool: false } });
    // The program leaves out an empty list. Null means that this one isn't known.
    return { ...reply, result: { ...(reply.result as object), pool: null } };
  }
}
