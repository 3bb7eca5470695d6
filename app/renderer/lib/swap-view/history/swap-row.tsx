// A swap in the history: a button that opens its order while that is in progress, and shows its transactions
// afterwards.
import { ChevronDown, ChevronRight } from "lucide-static";
import { dateText } from "../../amounts/time-text.js";
import { Detail } from "../../history/tx-details.js";
import { UNKNOWN_STATUS, type SwapHistoryEntry } from "../../swap/history-entry.js";
import { prettySwapAmountText, swapHistoryLinks, type SwapLink } from "../../swap/history-links.js";
import { recordedDeposit } from "../../swap/order/deposit.js";
import { isFollowed } from "../../swap/order/following.js";
import type { SwapOrder } from "../../swap/order/order.js";
import { findOtherWallet, isPayTimeOver } from "../../swap/order/payability.js";
import { depositPaymentState, isReplaced } from "../../swap/order/payment-state.js";
import { describeSmallerArrival, payoutWarning } from "../../swap/order/payout.js";
import { orderIdText } from "../../swap/order/tx-ids.js";
import { providerName } from "../../swap/provider-names.js";
import { findForeignStatus, mapProviderStatus } from "../../swap/provider-status.js";
import { readForm } from "../../swap/read-values.js";
import { describeHeldDeposit } from "../../swap/status-line.js";
import { Icon } from "../../ui/icon.js";
import { findDepositTrouble } from "../order/describe-order.js";
import type { DepositPayer } from "../page.js";

/**
 * These figures hold all the text that a row in the history shows, worked out before anything is
 * drawn. `describeEntry` derives them from a saved entry, the open wallet's file and
 * `findTrouble`; `SwapRow` then chooses between a plain row, a button that opens the order and one
 * that unfolds the details. The components keep no state: the parent passes in whether a row is
 * open and what a press does.
 */
export interface SwapRowFigures {
  id: string;
  /** "" for a swap without an order. */
  orderId: string;
  title: string;
  explanation: string;
  status: string;
  /** Set for a swap that isn't complete, or never will be. */
  tone?: "warning" | "bad";
  /** Whether the order may still progress, so that its card says more than its transactions. */
  isUnderWay: boolean;
  /** Where money is that didn't arrive, or why less did; may be "". */
  warning: string;
  links: SwapLink[];
}

interface SwapRowProps {
  row: SwapRowFigures;
  isOpen: boolean;
  onToggle: () => void;
  onOpenOrder: (orderId: string) => void;
}

const DOTS = { warning: "warn is-static", bad: "bad" };
/**
 * `describeEntry` compares the finished label with this text and the next one to choose the doubt
 * and the tone, so code that means them must use the constants.
 */
const NOT_CONFIRMED = "Not confirmed";
const DEPOSIT_FAILED = "Deposit failed";
/**
 * A status that isn't listed here is shown as "In progress".
 */
const STATUS_LABELS = new Map([
  ["success", "Complete"],
  ["failed", "Failed"],
  ["refunded", "Refunded"],
  ["expired", "Expired"],
  ["waiting", "Waiting"],
  ["confirming", "Confirming"],
  ["exchanging", "Exchanging"],
  ["sending", "Sending"],
  [UNKNOWN_STATUS, NOT_CONFIRMED],
]);

/** Names the wallet of a swap if it isn't the open one, whose file is `openFile`. */
export function describeEntry(
  entry: SwapHistoryEntry,
  openFile: string,
  findTrouble: DepositPayer["findTrouble"],
): SwapRowFigures {
  const { id, orderId, fromText, toText, status, ts, provider, envelope } = entry;
  const { terminal, ok } = mapProviderStatus(status);
  // While no wallet is open, `openFile` is "" and no row names its wallet.
  const otherWallet = openFile && findOtherWallet(entry, openFile);
  // This has to be "" and not false for a swap without an order, because it is joined to the
  // provider's name below.
  const foreign = orderId && findForeignStatus(status);
  // A foreign status skips the map, so its label is "In progress" and the explanation quotes the
  // provider's own word. Only a waiting order with an envelope is examined more closely.
  const label =
    status === "waiting" && envelope
      ? describeWaiting(envelope, findTrouble)
      : (!foreign && STATUS_LABELS.get(status)) || "In progress";
  const doubt = orderId ? "the deposit may have been sent" : "may have gone through";
  const sides = [fromText, toText].map((text) => prettySwapAmountText(text) || "—");
  // A failed deposit leaves the status at "waiting", so the tone must also look at the label.
  // Otherwise an ended, successful swap has no tone, and one still going on gets "warning".
  // "refunded" is never under way, even if its envelope would still be followed.
  return {
    id,
    orderId,
    title: sides.join(" → "),
    explanation: [
      dateText(ts || Date.now()),
      providerName(provider) + (foreign && ` reports: ${foreign}`),
      ...(foreign ? [`order id ${orderIdText(orderId)}`] : []),
      ...(otherWallet ? [`wallet "${otherWallet}"`] : []),
      ...(label === NOT_CONFIRMED ? [doubt] : []),
    ].join(" · "),
    status: label,
    tone: !ok || label === DEPOSIT_FAILED ? "bad" : terminal ? undefined : "warning",
    isUnderWay: envelope !== null && status !== "refunded" && isFollowed(envelope),
    warning: envelope ? describeLoss(envelope, findTrouble) : "",
    links: swapHistoryLinks(entry),
  };
}

/**
 * The order of the cases matters: a failed order without a message falls through to the last line,
 * which stays silent if the deposit itself is in trouble.
 */
function describeLoss(order: SwapOrder, findTrouble: DepositPayer["findTrouble"]): string {
  const { failureMessage, supportRef } = order.envelope;
  if (order.status === "success") return payoutWarning(order) || describeSmallerArrival(order);
  if (order.status === "failed" && failureMessage) {
    return [failureMessage, supportRef].filter(Boolean).join(" ");
  }
  return findDepositTrouble(order, findTrouble) ? "" : describeHeldDeposit(order);
}

/** A provider also reports "waiting" when a deposit is on its way, or mustn't be paid any more. */
function describeWaiting(order: SwapOrder, findTrouble: DepositPayer["findTrouble"]): string {
  // Earlier checks win: a replaced order stays unconfirmed even if its deposit was seen, and a
  // seen deposit outranks any trouble found with it.
  if (isReplaced(order)) return NOT_CONFIRMED;
  if (order.depositSeenAt) return "Deposit seen";
  const trouble = findDepositTrouble(order, findTrouble);
  if (trouble) return trouble === "failed" ? DEPOSIT_FAILED : NOT_CONFIRMED;
  const payment = depositPaymentState(order);
  // The wallet that signs a bridge deposit also reports an error when it can't tell what became of it.
  if (payment === "unknown" || order.signError) return NOT_CONFIRMED;
  if (payment === "sent") return "Deposit sent";
  // This comes after the check for a sent deposit, so that an order already paid isn't called too
  // late.
  if (isPayTimeOver(order)) return "Too late to pay";
  const { address, sealed } = recordedDeposit(order);
  // An address that isn't sealed gives "Don't pay"; with no address and no conflict, the row just
  // says "Waiting".
  return order.depositConflict || (address && !sealed) ? "Don't pay" : "Waiting";
}

export function SwapRow({ row, isOpen, onToggle, onOpenOrder }: SwapRowProps) {
  const { orderId, isUnderWay, links } = row;
  // Without an order or links there is nothing to unfold, so the row isn't a button.
  if (!orderId && !links.length) {
    return (
      <li>
        <div class="row swapRow">
          <RowSummary {...row} />
        </div>
      </li>
    );
  }
  // Only the button that unfolds details carries `aria-expanded`; the other leads to the order's
  // card.
  const press = isUnderWay
    ? { title: "Open this order", onClick: () => onOpenOrder(orderId) }
    : { title: "Show transaction details", onClick: onToggle, "aria-expanded": isOpen };
  return (
    <li>
      <button class="row historyRow swapRow" type="button" {...press}>
        <RowSummary {...row} />
        <Icon of={isUnderWay ? ChevronRight : ChevronDown} />
      </button>
      {isOpen && !isUnderWay && <RowDetails {...row} />}
    </li>
  );
}

function RowSummary({ title, explanation, status, tone }: SwapRowFigures) {
  return (
    <>
      <span class={`statusDot ${tone ? DOTS[tone] : "ok"}`} />
      <span class="rowText">
        <span class="rowTitle figures">{title}</span>
        <span class="rowExplanation">{explanation}</span>
      </span>
      <span class={`chip ${tone ?? ""}`}>{status}</span>
    </>
  );
}

/**
 * The hash is the key of each link, so it has to be unique within a row.
 */
function RowDetails({ orderId, warning, links }: SwapRowFigures) {
  return (
    <div class="rowDetails">
      {warning && <p>{warning}</p>}
      {links.map(({ label, hash, url }) => (
        <Detail key={hash} title={label}>
          {url ? (
            <a class="mono small" href={url} target="_blank">
              {hash}
            </a>
          ) : (
            <p class="mono small">{hash}</p>
          )}
        </Detail>
      ))}
      {readForm("orderId", orderId) && (
        <Detail title="Order ID">
          <p class="mono small">{orderId}</p>
        </Detail>
      )}
    </div>
  );
}
