// What became of a transaction that will never have a receipt, for callers that wait for one.
import { isGivenUp, sameHash } from "./pending-record.js";
import { getSession } from "./session.js";

type MissingReceipt =
  | { status: "unsent" | "stopped"; reason?: string }
  | { status: "replaced"; by: "stopped" | "other" };

/** Null while it may still be mined, and if the open wallet doesn't know it. */
export function explainMissingReceipt(hash: string): MissingReceipt | null {
  const records = getSession()?.payload.pendingTxs ?? [];
  const record = records.find((candidate) => sameHash(candidate.hash, hash));
  if (!record) return null;
  const { status, gaveUpReason: reason, replacedBy } = record;
  if (status === "replaced") {
    return { status, by: replacedBy === "stopped" ? "stopped" : "other" };
  }
  if (!isGivenUp(record)) return null;
  return { status: status as "unsent" | "stopped", ...(reason && { reason }) };
}
