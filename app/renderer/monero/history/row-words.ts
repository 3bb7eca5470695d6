// Describes one transfer for the history.
import { dateText } from "../../lib/amounts/time-text.js";
import { describeConfirmations, signAmount } from "../../lib/history/row-texts.js";
import { formatXmr, formatXmrExact } from "../amounts.js";
import { COINBASE_UNLOCK_BLOCKS, CONFIRMATION_THRESHOLD } from "../constants.js";
import type { MoneroTransfer } from "../state.js";

interface RowWords {
  direction: "in" | "out";
  title: string;
  status: string;
  tone?: "warning" | "bad";
  /** "" if unknown. */
  amount: string;
  time: string;
  /** "" if this account paid no fee. */
  fee: string;
}

/** `ownAddress` belongs to the account whose history is shown. */
export function describeRow(transfer: MoneroTransfer, ownAddress: string): RowWords {
  const { bucket, fee = 0, timestamp } = transfer;
  const direction = isIncoming(transfer) ? "in" : "out";
  return {
    direction,
    ...describePayment(transfer, ownAddress),
    ...confirmationLabel(transfer),
    time: timestamp ? dateText(timestamp * 1000) : "",
    fee:
      direction === "out" && bucket !== "failed" && BigInt(fee) ? `${formatXmrExact(fee)} XMR` : "",
  };
}

export function isIncoming({ bucket }: MoneroTransfer): boolean {
  return bucket === "in" || bucket === "pool";
}

/** Confirmations after which a transfer's coins can be spent. Mined coins need more. */
export function getUnlockThreshold({ type }: MoneroTransfer): number {
  return type === "block" ? COINBASE_UNLOCK_BLOCKS : CONFIRMATION_THRESHOLD;
}

function describePayment(
  transfer: MoneroTransfer,
  ownAddress: string,
): Pick<RowWords, "title" | "amount"> {
  const { bucket, amount = 0, destinations = [] } = transfer;
  const text = `${formatXmr(amount)} XMR`;
  if (bucket === "failed") return { title: "XMR payment", amount: text };
  if (isIncoming(transfer)) return { title: "Received XMR", amount: signAmount("in", text) };
  // For a transfer in a block, the program counts only what has left the account.
  const hasLeft =
    BigInt(amount) > 0n && destinations.every(({ address }) => address !== ownAddress);
  if (hasLeft) return { title: "Sent XMR", amount: signAmount("out", text) };
  const paid = destinations.reduce((sum, destination) => sum + BigInt(destination.amount), 0n);
  // After a rescan, the program no longer knows the recipients.
  return { title: "Sent XMR to yourself", amount: paid ? `${formatXmr(paid)} XMR` : "" };
}

function confirmationLabel(transfer: MoneroTransfer): Pick<RowWords, "status" | "tone"> {
  if (transfer.bucket === "failed") return { status: "Failed", tone: "bad" };
  return describeConfirmations(transfer.confirmations ?? 0, getUnlockThreshold(transfer));
}
