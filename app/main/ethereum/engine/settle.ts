// The only place where the status of a transaction's record changes. A change that contradicts what the user was
// told adds a notice.
import { NETWORKS } from "../../../contract/networks.js";
import type { NoticeKind } from "../../../contract/records/ethereum.js";
import type { PendingNotice, PendingTx } from "../model.js";
import { sameNonce } from "./nonces.js";
import { isGivenUp, isMined, isOpen, isWrittenOff } from "./pending-record.js";
import { type EthereumSession, getEthereumState } from "./session.js";

/** What a block says about a transaction that it holds. */
export interface InBlock {
  to: "confirmed" | "failed";
  blockNumber: number;
  feeWei?: string;
}

/** What became of a transaction. */
export type Settlement =
  /** Given up. "unsent" means that every endpoint that may have had it says that it doesn't. */
  | { to: "unsent" | "stopped"; reason?: string }
  /** Another transaction got its nonce; "stopped" if that was one that the wallet had given up. */
  | { to: "replaced"; by: "stopped" | "other" }
  /** An endpoint has it although it was written off, or the block that held it was replaced. */
  | { to: "pending" }
  | (InBlock & { isCertain: boolean });

/** Changes the record only in memory; the caller saves it. */
export function settle(session: EthereumSession, record: PendingTx, settlement: Settlement): void {
  if ("isCertain" in settlement && settlement.to === record.status) {
    return noteBlock(record, settlement);
  }
  const after = toldBefore(record);
  const cameBack = record.cameBack;
  clearStanding(session, record, settlement);

  const notice = apply(session, record, settlement, { after, cameBack });
  if (notice) addNotice(session, record, notice);
  // Plans depend on the account's nonces, which have changed.
  if (after || isWrittenOff(record)) session.plans.clear();
}

/** An endpoint has shown it. The bytes stay until its block is final, in case the network drops it. */
export function markFound(session: EthereumSession, record: PendingTx): void {
  delete record.broadcastUnconfirmed;
  delete record.refusal;
  delete record.nonceUsedSeenAt;
  session.handed.delete(record.hash);
}

/** Once the block is certain and enough others are on top, the outcome is final. */
function noteBlock(
  record: PendingTx,
  { blockNumber, feeWei, isCertain }: InBlock & { isCertain: boolean },
): void {
  record.blockNumber = blockNumber;
  if (feeWei !== undefined) record.feeWei = feeWei;
  const confirmations = (getEthereumState().blockNumber ?? 0) - blockNumber + 1;
  if (!isCertain || confirmations < NETWORKS.ethereum.settledAfterConfirmations) return;
  delete record.unsettled;
  delete record.rawTransaction;
  delete record.validUntil;
}

function toldBefore(record: PendingTx): PendingNotice["after"] {
  const status = record.status as PendingNotice["after"];
  if (isWrittenOff(record)) return status;
  // A notice that the user hasn't read yet doesn't count as told.
  return record.notice?.after ?? (isMined(record) ? status : undefined);
}

function clearStanding(session: EthereumSession, record: PendingTx, { to }: Settlement): void {
  markFound(session, record);
  if (to !== "pending" && to !== "confirmed" && to !== "failed") {
    delete record.rawTransaction;
    delete record.validUntil;
  }
  delete record.unsettled;
  delete record.blockNumber;
  delete record.feeWei;
  delete record.nonceUnused;
  delete record.gaveUpAt;
  delete record.gaveUpReason;
  delete record.replacedBy;
  delete record.cameBack;
  // Older versions wrote these fields.
  delete (record as { nonceConsumed?: unknown }).nonceConsumed;
  delete (record as { handedTo?: unknown }).handedTo;
}

type News = Pick<PendingNotice, "kind" | "reason" | "by" | "after">;

function apply(
  session: EthereumSession,
  record: PendingTx,
  settlement: Settlement,
  { after, cameBack }: { after: PendingNotice["after"]; cameBack: true | undefined },
): News | null {
  const { hash } = record;
  switch (settlement.to) {
    case "unsent":
    case "stopped": {
      const { to, reason } = settlement;
      Object.assign(record, { status: to, nonceUnused: true, gaveUpAt: session.now() });
      if (to === "unsent" && reason) record.gaveUpReason = reason;
      const outcome = to === "unsent" ? "not sent" : "not confirmed";
      console.warn(`[eth] ${hash} is given up as ${outcome}${reason ? `: ${reason}` : ""}`);
      return {
        kind: to,
        ...(record.gaveUpReason && { reason: record.gaveUpReason }),
        ...(cameBack && { after: "found" }),
      };
    }
    case "replaced": {
      const { by } = settlement;
      Object.assign(record, { status: "replaced", nonceUnused: true, replacedBy: by });
      console.warn(`[eth] ${hash} can no longer be mined: another transaction has its nonce`);
      return { kind: "replaced", by, ...(after && { after }) };
    }
    case "pending":
      delete record.status;
      record.cameBack = true;
      if (after === "confirmed" || after === "failed") {
        console.warn(`[eth] ${hash} is pending again: the block that held it was replaced`);
      } else console.warn(`[eth] ${hash} was written off and is on the network after all`);
      // For the user, the payment is on its way to the payee, just as before.
      if (after === "confirmed") return null;
      return { kind: "found", ...(after && { after }) };
    case "confirmed":
    case "failed": {
      const { to, blockNumber, feeWei } = settlement;
      Object.assign(record, { status: to, blockNumber, unsettled: true });
      if (feeWei !== undefined) record.feeWei = feeWei;
      const by = after === "unsent" || after === "stopped" ? "stopped" : "other";
      replaceRivals(session, record, by);
      const told = after ?? (to === "failed" && cameBack ? "found" : undefined);
      if (!told) return null;
      console.warn(`[eth] ${hash} is in a block as ${to}, and was told as ${told}`);
      return { kind: to, after: told };
    }
  }
}

/** This transaction has the nonce for good. */
function replaceRivals(session: EthereumSession, record: PendingTx, by: "stopped" | "other"): void {
  for (const rival of sameNonce(session, record)) {
    if (isOpen(rival) || isGivenUp(rival)) settle(session, rival, { to: "replaced", by });
  }
}

/** Replaces a notice that hasn't been shown yet. */
function addNotice(session: EthereumSession, record: PendingTx, news: News): void {
  const nth = countNotices(record, news.kind);
  record.notice = { ...news, at: session.now(), ...(nth > 1 && { nth }) };
}

function countNotices(record: PendingTx, kind: NoticeKind): number {
  const nth = (record.noticed?.[kind] ?? 0) + 1;
  record.noticed = { ...record.noticed, [kind]: nth };
  return nth;
}
