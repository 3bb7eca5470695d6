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

/** So many free the coins of a transfer, which are longer locked when they were mined. */
export function getUnlockThreshold({ type }: MoneroTransfer): number {
  return type === "block" ? COINBASE_UNLOCK_BLOCKS : CONFIRMATION_THRESHOLD;
}

/** 0 as long as it is in no block. */
export function getConfirmations({ bucket, confirmations = 0 }: MoneroTransfer): number {
  return bucket === "pending" || bucket === "pool" ? 0 : confirmations;
}

function describePayment(
  transfer: MoneroTransfer,
  direction: RowWords["direction"],
): Pick<RowWords, "title" | "amount"> {
  const { bucket, amount = 0, destinations = [] } = transfer;
  const toText = (atomic: bigint) => (atomic ? `${formatXmr(atomic)} XMR` : "");
  if (bucket === "failed") return { title: "XMR payment", amount: toText(BigInt(amount)) };
  if (direction === "out" && !BigInt(amount)) {
    // The program counts only what has left the account.
    const paid = destinations.reduce((sum, destination) => sum + BigInt(destination.amount), 0n);
    return { title: "Sent XMR to yourself", amount: toText(paid) };
  }
  const title = direction === "in" ? "Received XMR" : "Sent XMR";
  return { title, amount: signAmount(direction, toText(BigInt(amount))) };
}

function confirmationLabel(transfer: MoneroTransfer): Pick<RowWords, "status" | "tone"> {
  if (transfer.bucket === "failed") return { status: "Failed", tone: "bad" };
  return describeConfirmations(getConfirmations(transfer), getUnlockThreshold(transfer));
}
