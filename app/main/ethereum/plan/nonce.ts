import { TxPlanError } from "./error.js";

/**
 * Returns the first nonce that the wallet's own transactions leave free, since an endpoint may not know yet
 * what was just sent. If there is a gap, the transactions after it wait until it is filled.
 */
export function nextNonce(chainNonce: number, localNonces: readonly number[] = []): number {
  if (!Number.isInteger(chainNonce) || chainNonce < 0) {
    throw new TxPlanError("bad-nonce", "Invalid chain nonce");
  }
  let nonce = chainNonce;
  while (localNonces.includes(nonce)) nonce++;
  return nonce;
}
