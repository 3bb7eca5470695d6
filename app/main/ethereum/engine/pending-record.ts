// What the record of a signed transaction says on its own.
import { shortLine } from "../../node-refusals.js";
import type { PendingTx } from "../model.js";

/** How long the wallet tries to get the bytes to the network. */
const RESEND_FOR_MS = 1_800_000;

/** The wallet has stopped sending it. */
export function isGivenUp({ status }: PendingTx): boolean {
  return status === "unsent" || status === "stopped";
}

/** The user was told that it didn't go through. Its nonce is free, but the wallet still looks for it. */
export function isWrittenOff(record: PendingTx): boolean {
  return isGivenUp(record) || record.status === "replaced";
}

/** In no block yet, as far as is known, and still holding its nonce and its funds. */
export function isOpen({ status }: PendingTx): boolean {
  return status === undefined || status === "pending";
}

/** A block holds it. */
export function isMined({ status }: PendingTx): boolean {
  return status === "confirmed" || status === "failed";
}

/** Its block can't be replaced any more. */
export function isFinal(record: PendingTx): boolean {
  return isMined(record) && !record.unsettled;
}

/** A node's reason as one short line. */
export function refusalText(error: unknown): string {
  return shortLine((error as Error).message);
}

/** Until when the bytes are resent while no endpoint has shown the transaction. */
export function resendUntil({ createdAt, validUntil }: PendingTx): number {
  // An old file may lack the time of signing.
  const limit = ((createdAt as number | undefined) ?? 0) + RESEND_FOR_MS;
  return isDeadline(validUntil) ? Math.min(limit, validUntil) : limit;
}

export function isDeadline(validUntil: number | undefined): validUntil is number {
  return Number.isFinite(validUntil) && (validUntil as number) > 0;
}

/** What messages to the user call the transaction. */
export function nameOf({ kind, label }: PendingTx): string {
  if (kind !== "call") return "payment";
  return label ? `"${label}" transaction` : "transaction";
}

export function sameAddress(address: string | undefined, other: string | undefined): boolean {
  return !!address && address.toLowerCase() === other?.toLowerCase();
}

export function sameHash(hash: string, other: unknown): boolean {
  return typeof other === "string" && hash.toLowerCase() === other.toLowerCase();
}
