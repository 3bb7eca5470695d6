// What the records of signed transactions say on their own.
import type { PendingTx } from "../model.js";
import { isSameHex } from "../same-hex.js";
import type { EthereumSession } from "../session.js";

/** How long the wallet tries to get the bytes to the network. */
const RESEND_FOR_MS = 1_800_000;

/** Still holding its nonce and its funds. */
export function isPending({ status = "pending" }: PendingTx): boolean {
  return status === "pending";
}

/** The wallet has stopped sending it. */
export function isGivenUp({ status }: PendingTx): boolean {
  return status === "unsent" || status === "stopped";
}

/** The user was told that it didn't go through. Its nonce is free, but the wallet still looks for it. */
export function isWrittenOff(record: PendingTx): boolean {
  return isGivenUp(record) || record.status === "replaced";
}

/** A block holds it. */
export function isMined({ status }: PendingTx): boolean {
  return status === "confirmed" || status === "failed";
}

/** Its block can't be replaced any more. */
export function isFinal(record: PendingTx): boolean {
  return isMined(record) && !record.unsettled;
}

/** The active account's records. */
export function ownRecords({
  payload,
  address,
  accountIndex,
}: Pick<EthereumSession, "payload" | "address" | "accountIndex">): PendingTx[] {
  return payload.pendingTxs.filter(({ from }) =>
    from ? isSameHex(from, address) : accountIndex === 0,
  );
}

/** The account's other transactions that can't go through any more once a block holds this one. */
export function rivalsOf({ payload }: EthereumSession, record: PendingTx): PendingTx[] {
  const { hash, nonce, from } = record;
  if (!Number.isInteger(nonce)) return [];
  return payload.pendingTxs.filter(
    (other) =>
      other.nonce === nonce &&
      (isPending(other) || isGivenUp(other)) &&
      isSameHex(from, other.from) &&
      !isSameHex(hash, other.hash),
  );
}

/** When the wallet stops sending the bytes, by default those that no endpoint has shown yet. */
export function resendUntil({ createdAt, validUntil }: PendingTx, forMs = RESEND_FOR_MS): number {
  // An old file may lack the time of signing.
  const limit = ((createdAt as number | undefined) ?? 0) + forMs;
  return Math.min(limit, validUntil || Infinity);
}

/** What messages to the user call the transaction. */
export function nameOf({ kind, label }: PendingTx): string {
  if (kind !== "call") return "payment";
  return label ? `"${label}" transaction` : "transaction";
}
