import { TxPlanError } from "./error.js";

/** The one after all that are in use, since an endpoint may not know yet what was just sent. */
export function nextNonce(chainNonce: number, localNonces: readonly number[] = []): number {
  if (!Number.isInteger(chainNonce) || chainNonce < 0) {
    throw new TxPlanError("bad-nonce", "Invalid chain nonce");
  }
  return Math.max(chainNonce, ...localNonces.filter(Number.isInteger).map((nonce) => nonce + 1));
}
