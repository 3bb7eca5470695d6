import { refusalCodeOf } from "../../wallet-program/json-rpc.js";
import { walletRpcCall } from "../rpc/calls.js";
import { VIEW_ONLY_CODE } from "../rpc/refusal-codes.js";

const TIMEOUT_MS = 2_000;

/** Whether the open wallet is known to lack its spend key, without which it can't pay. */
export async function isViewOnly(): Promise<boolean> {
  // A wallet with the key refuses, too, but with another code, because there is nothing to sign.
  const params = { unsigned_txset: "" };
  const call = { method: "sign_transfer", params, timeoutMs: TIMEOUT_MS };
  return walletRpcCall(call).then(
    () => false,
    (error) => refusalCodeOf(error) === VIEW_ONLY_CODE,
  );
}
