// What the records of signed transactions say on their own.
import type { PendingTx } from "../model.js";
import { isSameHex } from "../same-hex.js";
import type { EthereumSession } from "../session.js";

/** How long the wallet tries to get the bytes to the network. */
const RESEND_FOR_MS = 1_800_000;
/** How long it sends them again if the network drops them, also counted from the signing. */
const RESTORE_FOR_MS = 24 * 3_600_000;

/** As far as the user has been told, it can still go through. */
export function isPending({ status = "pending" }: PendingTx): boolean {
  return status === "pending";
}

/**
 * Whether later transactions wait for it, and its funds are still in the account. Once its nonce is used, the balance
 * shows what has used it, even if the wallet can't tell yet which transaction that was.
 */
export function isWaiting(record: PendingTx): boolean {
  return isPending(record) && record.nonceUsedSeenAt === undefined;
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

/** When the wallet stops sending the bytes while no endpoint has shown the transaction. */
export function resendUntil({ createdAt, validUntil }: PendingTx, forMs = RESEND_FOR_MS): number {
  // An old file may lack the time of signing.
  const limit = ((createdAt as number | undefined) ?? 0) + forMs;
  return Math.min(limit, validUntil || Infinity);
}

/** The same for a transaction that an endpoint has shown. An old payment may have been made in another way by now. */
export function restoreUntil(record: PendingTx): number {
  return resendUntil(record, RESTORE_FOR_MS);
}

/** What messages to the user call the transaction. */
export function nameOf({ kind, label }: PendingTx): string {
  if (kind !== "call") return "payment";
  return label ? `"${label}" transaction` : "transaction";
}
