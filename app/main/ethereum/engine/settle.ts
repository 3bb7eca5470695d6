// The one way in which the record of a transaction changes its status. What contradicts what the user was
// told leaves a notice with it.
import type { NoticeKind } from "../../../bridge/records/ethereum.js";
import type { PendingNotice, PendingTx } from "../model.js";
import { sameNonce } from "./nonces.js";
import { isGivenUp, isOpen, isWrittenOff } from "./pending-record.js";
import type { EthereumSession } from "./session.js";

/** What became of a transaction. */
export type Settlement =
  /** Given up; "unsent" where every endpoint that may have had it says that it doesn't. */
  | { to: "unsent" | "stopped"; reason?: string }
  /** Its nonce went to another; "stopped" for one that the wallet itself had given up. */
  | { to: "replaced"; by: "stopped" | "other" }
  /** An endpoint has it after it was written off. */
  | { to: "pending" }
  | { to: "confirmed" | "failed"; blockNumber?: number; feeWei?: string };

/** In memory only: the caller saves the records. */
export function settle(session: EthereumSession, record: PendingTx, settlement: Settlement): void {
  const after = toldBefore(record);
  const cameBack = record.cameBack;
  clearStanding(session, record);

  const notice = apply(session, record, settlement, { after, cameBack });
  if (notice) addNotice(session, record, notice);
  // Plans stand on what the nonces of the account were.
  if (after || isWrittenOff(record)) session.plans.clear();
}

/** An endpoint has shown it. The bytes stay until a block holds it, in case the network drops it. */
export function markAccepted(session: EthereumSession, record: PendingTx): void {
  delete record.broadcastUnconfirmed;
  delete record.handedTo;
  delete record.refusal;
  session.refusalRuns.delete(record.hash);
  session.handedAnywhere.delete(record.hash);
  session.givenUpLookedAt.set(record.hash, session.now());
}

/** Nothing is left to be sent. */
export function clearUnconfirmed(session: EthereumSession, record: PendingTx): void {
  delete record.broadcastUnconfirmed;
  delete record.rawTransaction;
  delete record.handedTo;
  delete record.refusal;
  delete record.validUntil;
  session.refusalRuns.delete(record.hash);
  session.handedAnywhere.delete(record.hash);
}

function toldBefore(record: PendingTx): PendingNotice["after"] {
  const { status, notice } = record;
  if (status === "unsent" || status === "stopped" || status === "replaced") return status;
  return notice?.after;
}

function clearStanding(session: EthereumSession, record: PendingTx): void {
  clearUnconfirmed(session, record);
  delete record.nonceUnused;
  delete record.nonceUsedSeenAt;
  delete record.gaveUpAt;
  delete record.gaveUpReason;
  delete record.replacedBy;
  delete record.cameBack;
  // An older version wrote it.
  delete (record as { nonceConsumed?: unknown }).nonceConsumed;
  session.missingSince.delete(record.hash);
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
      session.givenUpLookedAt.set(hash, session.now());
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
      session.givenUpLookedAt.set(hash, session.now());
      console.warn(`[eth] ${hash} can no longer be mined: another transaction has its nonce`);
      return { kind: "replaced", by, ...(after && { after }) };
    }
    case "pending":
      delete record.status;
      record.cameBack = true;
      console.warn(`[eth] ${hash} was written off and is on the network after all`);
      return { kind: "found", ...(after && { after }) };
    case "confirmed":
    case "failed": {
      const { to, blockNumber, feeWei } = settlement;
      record.status = to;
      if (blockNumber !== undefined && blockNumber > 0) record.blockNumber = blockNumber;
      if (feeWei !== undefined) record.feeWei = feeWei;
      const by = after === "unsent" || after === "stopped" ? "stopped" : "other";
      replaceRivals(session, record, by);
      if (!after) return null;
      console.warn(`[eth] ${hash} was written off and is on the network after all, in a block`);
      return { kind: to, after };
    }
  }
}

/** The nonce is this one's for good. */
function replaceRivals(session: EthereumSession, record: PendingTx, by: "stopped" | "other"): void {
  for (const rival of sameNonce(session, record)) {
    if (isOpen(rival) || isGivenUp(rival)) settle(session, rival, { to: "replaced", by });
  }
}

/** Takes the place of one that was not shown yet. */
function addNotice(session: EthereumSession, record: PendingTx, news: News): void {
  const nth = countNotices(record, news.kind);
  record.notice = { ...news, at: session.now(), ...(nth > 1 && { nth }) };
}

function countNotices(record: PendingTx, kind: NoticeKind): number {
  const nth = (record.noticed?.[kind] ?? 0) + 1;
  record.noticed = { ...record.noticed, [kind]: nth };
  return nth;
}
