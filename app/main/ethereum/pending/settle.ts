// The only place where the status of a transaction's record changes. A change that contradicts what the user was
// told adds a notice.
import { NETWORKS } from "../../../contract/networks.js";
import type { NoticeKind } from "../../../contract/records/ethereum.js";
import type { PendingNotice, PendingTx } from "../model.js";
import { type EthereumSession, getEthereumState } from "../session.js";
import { isMined, isWrittenOff, rivalsOf } from "./record.js";

/** What a block says about a transaction that it holds. */
export interface InBlock {
  to: "confirmed" | "failed";
  blockNumber: number;
  feeWei?: string;
}

/** What became of a transaction. */
export type Settlement =
  | { to: "unsent" | "stopped" }
  | { to: "replaced"; by: "stopped" | "other" }
  /** An endpoint has it although it was written off, or the block that held it was replaced. */
  | { to: "pending" }
  | (InBlock & { isCertain: boolean });

/** What only holds for one outcome. */
const OUTCOME_MARKS = [
  "status",
  "cameBack",
  "gaveUpReason",
  "replacedBy",
  "blockNumber",
  "feeWei",
  "unsettled",
  "notice",
] as const;

/** Changes the record only in memory; the caller saves it. */
export function settle(session: EthereumSession, record: PendingTx, settlement: Settlement): void {
  if ("isCertain" in settlement && settlement.to === record.status) {
    return noteBlock(record, settlement);
  }
  const { cameBack, refusal, broadcastUnconfirmed } = record;
  const told = toldBefore(record);
  endSearch(session, record);
  for (const mark of OUTCOME_MARKS) delete record[mark];

  const notice = apply(session, record, settlement, {
    told,
    cameBack,
    refusal,
    broadcastUnconfirmed,
  });
  if (notice) addNotice(record, notice);
  if (isWrittenOff(record)) delete record.rawTransaction;
  // Plans depend on the account's nonces, which have changed.
  if (told || isWrittenOff(record)) session.plans.clear();
}

/** Called once an endpoint has shown it. The bytes stay until its block is final, in case the network drops it. */
export function endSearch({ handed }: EthereumSession, record: PendingTx): void {
  delete record.broadcastUnconfirmed;
  delete record.refusal;
  delete record.nonceUsedSeenAt;
  handed.delete(record.hash);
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
}

/** Undefined if the user expects the transaction to go through. */
function toldBefore(record: PendingTx): NoticeKind | undefined {
  const status = record.status as NoticeKind;
  if (isWrittenOff(record)) return status;
  // A notice that the user hasn't read yet doesn't count as told.
  return record.notice?.after ?? (isMined(record) ? status : undefined);
}

/** What the record said before the settlement. */
interface Before extends Pick<PendingTx, "cameBack" | "refusal" | "broadcastUnconfirmed"> {
  told?: NoticeKind;
}

/** Returns the news for the user, if there is any. */
function apply(
  session: EthereumSession,
  record: PendingTx,
  settlement: Settlement,
  { told, cameBack, refusal, broadcastUnconfirmed }: Before,
): PendingNotice | null {
  const { hash } = record;
  switch (settlement.to) {
    case "unsent":
    case "stopped": {
      const { to } = settlement;
      record.status = to;
      if (to === "unsent" && refusal) record.gaveUpReason = refusal;
      const outcome = to === "unsent" ? "not sent" : "not confirmed";
      console.warn(`[eth] ${hash} is given up as ${outcome}${refusal ? `: ${refusal}` : ""}`);
      if (cameBack) return { kind: to, after: "found" };
      return { kind: to, ...(!broadcastUnconfirmed && { wasShown: true }) };
    }
    case "replaced":
      Object.assign(record, { status: "replaced", replacedBy: settlement.by });
      console.warn(`[eth] ${hash} can no longer be mined: another transaction has its nonce`);
      return { kind: "replaced", ...(told && { after: told }) };
    case "pending":
      record.cameBack = true;
      if (told === "confirmed" || told === "failed") {
        console.warn(`[eth] ${hash} is pending again: the block that held it was replaced`);
      } else console.warn(`[eth] ${hash} was written off and is on the network after all`);
      // For the user, the payment is on its way to the payee, just as before.
      if (told === "confirmed") return null;
      return { kind: "found", after: told };
    case "confirmed":
    case "failed": {
      const { to, blockNumber, feeWei } = settlement;
      Object.assign(record, { status: to, blockNumber, unsettled: true });
      if (feeWei !== undefined) record.feeWei = feeWei;
      const by = told === "unsent" || told === "stopped" ? "stopped" : "other";
      for (const rival of rivalsOf(session, record)) settle(session, rival, { to: "replaced", by });
      const after = told ?? (to === "failed" && cameBack ? "found" : undefined);
      if (after) {
        console.warn(`[eth] ${hash} is in a block as ${to}, and was told as ${after}`);
        return { kind: to, after };
      }
      // The user may be looking for the payment with the fee and the hash that they know.
      const isNews = to === "confirmed" && record.sentAs && !record.noticed?.confirmed;
      return isNews ? { kind: to } : null;
    }
  }
}

function addNotice(record: PendingTx, notice: PendingNotice): void {
  const { noticed } = record;
  record.notice = notice;
  record.noticed = { ...noticed, [notice.kind]: (noticed?.[notice.kind] ?? 0) + 1 };
}
