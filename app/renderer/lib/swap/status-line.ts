// The single line about an order's status, from what its provider reports and what this wallet has paid.
import { shortenAddress } from "../addresses/shorten-address.js";
import { withTicker } from "./amounts.js";
import { describeSigning } from "./bridge-steps.js";
import { linkTransaction } from "./history-links.js";
import { supportText } from "./order/conflict.js";
import { contactText } from "./order/contact-text.js";
import { payableAmount } from "./order/deposit.js";
import { isDepositInDoubt, isFollowed } from "./order/following.js";
import { isOlderThan } from "./order/local-expiry.js";
import { UNPAID_ORDER_MAX_AGE_MS, type SwapOrder } from "./order/order.js";
import { isPayTimeOver } from "./order/payability.js";
import { depositPaymentState, isReplaced, usablePayTxId } from "./order/payment-state.js";
import { providerName } from "./provider-names.js";
import {
  findForeignStatus,
  isProviderSwapDone,
  mapProviderStatus,
  SWAP_STATUS_STEPS,
} from "./provider-status.js";
import { readForm, readStatus, readText } from "./read-values.js";

export interface SwapStatusLine {
  state: "active" | "done" | "error";
  message: string;
  /** The deposit's transaction, or the reference that the provider's support asks for. */
  chip: StatusChip | null;
}

export interface StatusChip {
  id: string;
  /** Shortened to fit the line, except for a reference, which the user has to pass on. */
  text: string;
  /** A page about it, or "" if there is none. */
  url: string;
}

type StatusText = Omit<SwapStatusLine, "chip">;

const UNPAID_HOURS = UNPAID_ORDER_MAX_AGE_MS / 3_600_000;
/** Most swaps are complete within an hour. */
const SLOW_ORDER_AGE_MS = 2 * 3_600_000;
/** It may also be the same deposit with a higher fee, so the order is still followed. */
export const REPLACED_DEPOSIT_TEXT =
  "Another transaction took this deposit's place. If you cancelled it, nothing was deposited.";
const DEPOSIT_NOTICE =
  "Send the exact amount on the correct network, and use this address for this swap only. Funds sent on the wrong chain or below the minimum cannot be recovered.";

/** `explorerTxUrl` returns the page about a transaction on this wallet's own chain, or "". */
export function describeSwapStatus(
  order: SwapOrder,
  explorerTxUrl: (txId: string) => string,
): SwapStatusLine {
  const { phase, terminal } = mapProviderStatus(order.status);
  const { failureMessage, supportRef, depositHash } = order.envelope;
  const failure = phase === "failed" ? readText(failureMessage) : "";
  const reference = failure && readForm("orderId", supportRef);
  const text = failure ? fail(failure) : describePhase(order, phase);
  if (reference) {
    const url = linkTransaction(order.networkFrom, [reference])?.url ?? "";
    return { ...text, chip: { id: reference, text: reference, url } };
  }
  if (describeHeldDeposit(order)) {
    const deposit = linkTransaction(order.networkFrom, [order.payTxId, depositHash]);
    return { ...text, chip: deposit && makeChip(deposit.hash, deposit.url) };
  }
  const paid = terminal ? "" : usablePayTxId(order);
  return { ...text, chip: paid ? makeChip(paid, explorerTxUrl(paid)) : null };
}

/** Where the money is after an order that may have been paid has failed or expired. "" for any other order. */
export function describeHeldDeposit(order: SwapOrder): string {
  if (!isDepositInDoubt(order)) return "";
  const { provider, sendTicker, coinFrom } = order;
  const name = providerName(provider);
  const deposit = withTicker(
    order.arrivedAmount ?? payableAmount(order),
    sendTicker || coinFrom || "",
  );
  const isSeen = Boolean(order.depositSeenAt) && !isReplaced(order);
  const isSent = depositPaymentState(order) === "sent" && !isReplaced(order);
  if (order.status === "expired" && !isSeen && isFollowed(order)) {
    const chance = isSent
      ? "your deposit in time. It"
      : `a deposit in time. If you sent your ${deposit}, it`;
    return `${name} hasn't counted ${chance} may still carry out the swap or refund it, and this page keeps asking. If nothing has happened in two hours, ${contactText(order)}`;
  }
  const where = isSeen
    ? `They have your ${deposit}`
    : isSent
      ? `You have sent your ${deposit}`
      : `If you sent your ${deposit}, they may have it`;
  return `${name} could not complete this swap. ${where}: ${contactText(order)}`;
}

/** Tells the user whom to ask if a swap isn't complete long after its deposit, or "". Its provider may have forgotten it. */
export function describeDelay(order: SwapOrder): string {
  const isSent = depositPaymentState(order) === "sent" && !isReplaced(order);
  const isPaid = isSent || Boolean(order.depositSeenAt);
  const isOld = isOlderThan(SLOW_ORDER_AGE_MS, order, Date.now());
  // The texts about a conflict and about an unknown status already say so.
  const isTold = Boolean(order.depositConflict || findForeignStatus(order.status));
  return isPaid && isOld && !isTold && !isProviderSwapDone(order) ? supportText(order) : "";
}

/**
 * Whether the card still offers to pay the deposit. A status that this wallet doesn't know counts as waiting
 * here; `depositPayability` decides whether the wallet may pay.
 */
export function awaitingDeposit(status: string): boolean {
  const { terminal, stepIndex } = mapProviderStatus(status);
  return !terminal && stepIndex === 0;
}

/** The warning beside what has to be paid. */
export function describeDepositNotice(notice = ""): string {
  return notice.trim() || DEPOSIT_NOTICE;
}

function describePhase(order: SwapOrder, phase: string): StatusText {
  if (order.route === "bridge" && !order.txId) return describeSigning(order);
  const isPayoutElsewhere = order.direction === "out" || order.direction === "through";
  const count = order.payConfirmations ?? 0;
  const isPaid = usablePayTxId(order) !== "";
  if (isReplaced(order)) return describeReplaced(order);
  const reported = describeForeignStatus(order);
  const foreign = findForeignStatus(phase);
  if (foreign && (isPaid || order.depositSeenAt)) {
    const message = `${providerName(order.provider)} has your deposit and reports: ${foreign}. ${supportText(order)}`;
    return { state: "active", message };
  }
  switch (phase) {
    case "failed":
      return fail(describeHeldDeposit(order) || "The swap failed. You can start a new swap below.");
    case "expired":
      return fail(describeHeldDeposit(order) || describeExpiry(order));
    case "refunded":
      return fail(describeRefund(order));
    case "success": {
      const where = isPayoutElsewhere
        ? "have been sent to your destination address"
        : "are on the way to this wallet";
      return { state: "done", message: `Swap complete — your funds ${where}.` };
    }
    case "waiting":
      if (isPaid) {
        return wait(`Deposit sent. Waiting for confirmations${count > 0 ? ` (${count})` : ""}`);
      }
      if (order.depositSeenAt) return wait("Deposit seen. Waiting for confirmations");
      if (reported) return { state: "active", message: reported };
      if (isPayTimeOver(order)) return wait("Looking for a deposit that was sent in time");
      break;
    case "confirming":
      if (!isPaid || count <= 0) break;
      return wait(`Confirming on chain (${count} confirmation${count === 1 ? "" : "s"})`);
    case "sending":
      if (isPayoutElsewhere) return wait("Sending to your destination");
  }
  return wait(SWAP_STATUS_STEPS[mapProviderStatus(phase).stepIndex]?.label ?? "Working");
}

function describeReplaced(order: SwapOrder): StatusText {
  const { terminal } = mapProviderStatus(order.status);
  const reported = describeForeignStatus(order);
  const more = reported ? `${reported}. ${supportText(order)}` : describeHeldDeposit(order);
  const message = [REPLACED_DEPOSIT_TEXT, more].filter(Boolean).join(" ");
  return { state: terminal ? "error" : "active", message };
}

/** The exchange's own word for the order's status, or "" if it used a known one. */
function describeForeignStatus({ provider, envelope }: SwapOrder): string {
  const word = findForeignStatus(readStatus(envelope.status));
  return word && `${providerName(provider)} reports: ${word}`;
}

function describeExpiry(order: SwapOrder): string {
  const reason = order.expiredLocally
    ? `No deposit was reported for this order in ${UNPAID_HOURS} hours, so the wallet has filed it as expired.`
    : "The deposit window expired before funds arrived.";
  return `${reason} If you didn't send a deposit, just start a new swap below; otherwise ${contactText(order)}`;
}

function describeRefund(order: SwapOrder): string {
  const reason = "(e.g. price moved beyond fixed-rate tolerance)";
  return order.direction === "out"
    ? `The exchange refunded the swap ${reason}. The refund will land back in this wallet.`
    : `The exchange refunded the deposit ${reason}. If you need help recovering funds, ${contactText(order)}`;
}

const fail = (message: string): StatusText => ({ state: "error", message });
const wait = (message: string): StatusText => ({ state: "active", message: `${message}…` });

function makeChip(id: string, url: string): StatusChip {
  return { id, text: shortenAddress(id, 12), url };
}
