// How the history tells of one transfer.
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
  /** "" where it isn't known. */
  amount: string;
  time: string;
  /** "" where this account paid none. */
  fee: string;
}

export function describeRow(transfer: MoneroTransfer): RowWords {
  const { bucket, fee = 0, timestamp } = transfer;
  const direction = isIncoming(transfer) ? "in" : "out";
  return {
    direction,
    ...describePayment(transfer, direction),
    ...confirmationLabel(transfer),
    time: timestamp ? dateText(timestamp * 1000) : "",
    fee:
      direction === "out" && bucket !== "failed" && BigInt(fee) ? `${formatXmrExact(fee)} XMR` : "",
  };
}

export function isIncoming({ bucket }: MoneroTransfer): boolean {
  return bucket === "in" || bucket === "pool";
}

/** So many confirmations free the coins of a transfer: more where they were mined. */
export function getUnlockThreshold({ type }: MoneroTransfer): number {
  return type === "block" ? COINBASE_UNLOCK_BLOCKS : CONFIRMATION_THRESHOLD;
}

function describePayment(
  { bucket, amount = 0, destinations = [] }: MoneroTransfer,
  direction: RowWords["direction"],
): Pick<RowWords, "title" | "amount"> {
  const text = `${formatXmr(amount)} XMR`;
  if (bucket === "failed") return { title: "XMR payment", amount: text };
  if (direction === "in") return { title: "Received XMR", amount: signAmount("in", text) };
  if (BigInt(amount)) return { title: "Sent XMR", amount: signAmount("out", text) };
  // The program counts only what has left the account, and forgets the recipients in a rescan.
  const paid = destinations.reduce((sum, destination) => sum + BigInt(destination.amount), 0n);
  return { title: "Sent XMR to yourself", amount: paid ? `${formatXmr(paid)} XMR` : "" };
}

function confirmationLabel(transfer: MoneroTransfer): Pick<RowWords, "status" | "tone"> {
  if (transfer.bucket === "failed") return { status: "Failed", tone: "bad" };
  return describeConfirmations(transfer.confirmations ?? 0, getUnlockThreshold(transfer));
}
