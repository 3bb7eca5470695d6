// Describes one transfer for the history.
import { dateText } from "../../lib/amounts/time-text.js";
import { describeConfirmations, signAmount } from "../../lib/history/row-texts.js";
import { countLockedBlocks, describeSenderLock } from "../../lib/history/sender-lock.js";
import { formatXmr, formatXmrExact } from "../amounts.js";
import { COINBASE_UNLOCK_BLOCKS, CONFIRMATION_THRESHOLD, XMR_BLOCK_SECONDS } from "../constants.js";
import { type MoneroTransfer, state } from "../state.js";

/** Nodes keep a payment for this long if no block takes it. */
const NODES_KEEP_MS = 3 * 24 * 60 * 60_000;

interface RowWords {
  direction: "in" | "out";
  title: string;
  /** Somebody else's payment is in no block yet. */
  isReceiving?: boolean;
  status: string;
  tone?: "warning" | "bad";
  /** "" if unknown. */
  amount: string;
  time: string;
  /** "" if this account paid no fee. */
  fee: string;
  /** "" unless the user should know more about this payment. */
  notice: string;
}

/** `ownAddress` belongs to the account whose history is shown. */
export function describeRow(transfer: MoneroTransfer, ownAddress: string): RowWords {
  const { bucket, fee = 0, timestamp } = transfer;
  const direction = isIncoming(transfer) ? "in" : "out";
  return {
    direction,
    ...describePayment(transfer, ownAddress),
    ...describeStatus(transfer),
    time: timestamp ? dateText(timestamp * 1000) : "",
    fee:
      direction === "out" && bucket !== "failed" && BigInt(fee) ? `${formatXmrExact(fee)} XMR` : "",
  };
}

export function isIncoming({ bucket }: MoneroTransfer): boolean {
  return bucket === "in" || bucket === "pool";
}

/** Whether an incoming payment comes from another account of this wallet. Such a payment is listed for both. */
function isFromOwnAccount({ txid }: MoneroTransfer): boolean {
  return state.transfers.some((transfer) => transfer.txid === txid && !isIncoming(transfer));
}

/**
 * Whether a failed payment may still be paid. The program gives up on a payment that its own node doesn't have, although
 * another may: the one that it was sent through before the user chose this one.
 */
export function mayStillArrive({ bucket, timestamp = 0 }: MoneroTransfer): boolean {
  return bucket === "failed" && Date.now() < timestamp * 1000 + NODES_KEEP_MS;
}

/** Confirmations after which a transfer's coins can be spent. Mined coins need more. */
export function getUnlockThreshold({ type }: MoneroTransfer): number {
  return type === "block" ? COINBASE_UNLOCK_BLOCKS : CONFIRMATION_THRESHOLD;
}

/** Whether the sender keeps these coins from being spent for longer than the network does. */
export function isLockedBySender(transfer: MoneroTransfer): boolean {
  const blocksToConfirm = getUnlockThreshold(transfer) - (transfer.confirmations ?? 0);
  const lockedBlocks = countLockedBlocks(getSenderLock(transfer));
  return isIncoming(transfer) && lockedBlocks > Math.max(blocksToConfirm, 0);
}

function getSenderLock({ unlock_time, height = 0, confirmations = 0 }: MoneroTransfer) {
  // Old transfers aren't read again, so their confirmations can be outdated.
  const chainHeight = Math.max(height + confirmations, state.program.walletHeight ?? 0);
  return { unlockTime: unlock_time, chainHeight, blockSeconds: XMR_BLOCK_SECONDS };
}

function describePayment(
  transfer: MoneroTransfer,
  ownAddress: string,
): Pick<RowWords, "title" | "amount" | "isReceiving"> {
  const { bucket, amount = 0, destinations = [] } = transfer;
  const text = `${formatXmr(amount)} XMR`;
  if (bucket === "failed") return { title: "XMR payment", amount: text };
  if (isIncoming(transfer)) {
    const isReceiving = bucket === "pool" && !isFromOwnAccount(transfer);
    const title = isReceiving ? "Receiving XMR" : "Received XMR";
    return { title, amount: signAmount("in", text), isReceiving };
  }
  // For a transfer in a block, the program counts only what has left the account.
  const hasLeft =
    BigInt(amount) > 0n && destinations.every(({ address }) => address !== ownAddress);
  if (hasLeft) return { title: "Sent XMR", amount: signAmount("out", text) };
  const paid = destinations.reduce((sum, destination) => sum + BigInt(destination.amount), 0n);
  // After a rescan, the program no longer knows the recipients.
  return { title: "Sent XMR to yourself", amount: paid ? `${formatXmr(paid)} XMR` : "" };
}

function describeStatus(transfer: MoneroTransfer): Pick<RowWords, "status" | "tone" | "notice"> {
  if (transfer.bucket === "failed") {
    return { status: "Failed", tone: "bad", notice: describeFailure(transfer) };
  }
  if (isLockedBySender(transfer)) {
    return { ...describeSenderLock(getSenderLock(transfer)), tone: "warning" };
  }
  const { confirmations = 0 } = transfer;
  return { ...describeConfirmations(confirmations, getUnlockThreshold(transfer)), notice: "" };
}

/** The program frees a payment's coins when it marks the payment as failed. */
function describeFailure(transfer: MoneroTransfer): string {
  const { timestamp = 0 } = transfer;
  if (!mayStillArrive(transfer)) return "The money went back to this wallet.";
  const end = dateText(timestamp * 1000 + NODES_KEEP_MS);
  return `The money went back to this wallet, but another Monero node may still have this payment. If you pay again before ${end}, both may arrive.`;
}
