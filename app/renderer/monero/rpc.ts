// The page's calls to Monero's wallet program.
import type { JsonRpcReply } from "../../contract/records/wallet-program.js";

export interface RpcError extends Error {
  /** No answer came in time: the wallet is busy rather than broken. */
  isTimeout?: true;
  /** The id of a payment that may have gone out. */
  txid?: string;
  /** `HANDED_OUT_CODE`, if it applies. */
  code?: string;
}

/** Throws with the main process's or the wallet program's message. */
export async function rpc<Result = unknown>(
  method: string,
  params: object = {},
  timeoutMs?: number,
): Promise<JsonRpcReply<Result>> {
  const answer = await monero.rpc({ method, params, ...(timeoutMs && { timeoutMs }) });
  if (answer.ok) return answer.data as JsonRpcReply<Result>;
  const error: RpcError = new Error(answer.error || "Monero RPC error");
  if (answer.timedOut) error.isTimeout = true;
  if (answer.txid) error.txid = answer.txid;
  if (answer.code) error.code = answer.code;
  throw error;
}
