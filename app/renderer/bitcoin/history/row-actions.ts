// The user's actions on a payment that the wallet's history doesn't show. The list is redrawn with every change,
// even while an action is running, so running actions and refusals are stored by transaction.
import type { PendingHistoryRow } from "../../../contract/records/bitcoin.js";
import { currentSession } from "../state.js";
import { confirmGiveUp } from "./give-up-confirm.js";
import type { RowAction } from "./pending-send.js";

interface Refusal {
  /** The engine's message. */
  text: string;
  /** The payment's standing when the refusal was first shown. The refusal only applies to that. */
  standing?: string;
}

export const ACTION_LABELS: Readonly<Record<RowAction, string>> = {
  "give-up": "Give up",
  hide: "Hide",
  dismiss: "Dismiss",
};

const REQUESTS: Readonly<Record<RowAction, (txid: string) => Promise<unknown>>> = {
  "give-up": (txid) => bitcoin.giveUpSend(txid),
  hide: (txid) => bitcoin.hideGivenUpSend(txid),
  dismiss: (txid) => bitcoin.dismissFailedSend(txid),
};

const busy = new Set<string>();
const refusals = new Map<string, Refusal>();

export function isRowBusy(txid: string): boolean {
  return busy.has(txid);
}

/** Why the last action was refused, or "". */
export function getRefusal(payment: PendingHistoryRow): string {
  const refusal = refusals.get(payment.txid);
  if (!refusal) return "";
  const standing = describeStanding(payment);
  refusal.standing ??= standing;
  if (refusal.standing === standing) return refusal.text;
  refusals.delete(payment.txid);
  return "";
}

/** Running actions stay busy. */
export function forgetRowActions(): void {
  refusals.clear();
}

/** Returns whether the action succeeded. `onChange` is called whenever the payment's row must be redrawn. */
export async function runRowAction(
  payment: PendingHistoryRow,
  action: RowAction,
  onChange: () => void,
): Promise<boolean> {
  const { txid } = payment;
  const isCurrent = currentSession();
  if (action === "give-up" && !(await confirmGiveUp(payment))) return false;
  // A lock closes the question, so its answer no longer counts.
  if (busy.has(txid) || !isCurrent()) return false;
  busy.add(txid);
  refusals.delete(txid);
  onChange();
  try {
    await REQUESTS[action](txid);
    return true;
  } catch (error) {
    const text = error instanceof Error ? error.message : String(error);
    if (isCurrent()) refusals.set(txid, { text });
    return false;
  } finally {
    busy.delete(txid);
    onChange();
  }
}

function describeStanding(payment: PendingHistoryRow): string {
  const { sendStatus, canGiveUp, taken, stoppedBecause } = payment;
  return [sendStatus, canGiveUp, taken, stoppedBecause].join(":");
}
