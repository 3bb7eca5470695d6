// The checklist for a deposit that an outside wallet signs. It is derived from the order alone, so a saved
// order shows what the user saw last.
import { bridgeSteps } from "../../swap/bridge-steps.js";
import { contactText } from "../../swap/order/contact-text.js";
import type { SwapOrder } from "../../swap/order/order.js";
import { isReplaced, isWaiting } from "../../swap/order/payment-state.js";
import { findOrderId } from "../../swap/order/saved-order.js";
import { formatApproxUsd } from "../../swap/prices.js";
import { mapProviderStatus } from "../../swap/provider-status.js";
import {
  describeDelay,
  describeHeldDeposit,
  describeSwapStatus,
  REPLACED_DEPOSIT_TEXT,
} from "../../swap/status-line.js";

export interface SignStepRow {
  label: string;
  state: "pending" | "active" | "done" | "error";
  /** What the step costs or waits for; may be "". */
  hint: string;
}

const ETH_FIGURE_DECIMALS = 5;

/** `ethPriceUsd` is null while the price is unknown. */
export function bridgeSignSteps(order: SwapOrder, ethPriceUsd: number | null): SignStepRow[] {
  const rows = [...signatureRows(order, ethPriceUsd), settlementRow(order)];
  const failure = findWalletFailure(order);
  if (!failure) return rows;
  const live = rows.findIndex(({ state }) => state === "active");
  const failed = live < 0 ? rows.length - 1 : live;
  return rows.map((row, index) => {
    if (index < failed) return row;
    if (index > failed) return { ...row, state: "pending" };
    return { ...row, state: "error", hint: failure };
  });
}

/** A deposit that the bridge has seen was sent, whatever the wallet said about it. */
function findWalletFailure(order: SwapOrder): string | undefined {
  return isWaiting(order) ? order.signError : order.envelope.failureMessage;
}

function signatureRows(order: SwapOrder, ethPriceUsd: number | null): SignStepRow[] {
  const steps = bridgeSteps(order);
  const approvals = steps.filter((event) => event.step === "approve");
  const sentApprovals = steps.filter((event) => event.step === "approveSent");
  const costs = steps.filter((event) => event.step === "approveCost");
  const depositCost = steps.find((event) => event.step === "depositCost");
  const isSeen = !isWaiting(order) && !order.envelope.failureMessage;
  const isSent = isSeen || steps.some(({ step }) => step === "depositSent");
  const isDepositing = isSent || steps.some(({ step }) => step === "deposit");
  const hadToSwitch = steps.some(({ step }) => step === "chain");
  const hasSwitched = isDepositing || approvals.length > 0;

  return [
    ...(hadToSwitch ? [row("Switch your wallet to Ethereum", hasSwitched)] : []),
    ...approvals.map(({ label }, at) => {
      const isDone = isDepositing || at < approvals.length - 1;
      const isConfirming = !isDone && at < sentApprovals.length;
      const cost = costs.find(({ index }) => index === at)?.costEth;
      const hint = isConfirming
        ? "Waiting for confirmation on Ethereum…"
        : gasHint(cost, ethPriceUsd);
      return row(label || "Approve in your wallet", isDone, hint);
    }),
    {
      label: "Confirm the deposit in your wallet",
      state: isSent ? "done" : isDepositing ? "active" : "pending",
      hint: isSent ? "" : gasHint(depositCost?.costEth, ethPriceUsd),
    },
  ];
}

function row(label: string, isDone: boolean, hint = ""): SignStepRow {
  return { label, state: isDone ? "done" : "active", hint };
}

function settlementRow(order: SwapOrder): SignStepRow {
  const payout = order.receiveTicker || "qUSD";
  const { phase, terminal, ok } = mapProviderStatus(order.status);
  // The bridge's step is active even while the wallet still waits for the deposit's confirmation.
  const isTracked = Boolean(order.txId || order.payTxId);
  const isOpen = phase !== "success" && !order.envelope.failureMessage;
  const hints =
    isTracked && isOpen ? [settlementHint(order, phase, payout), describeDelay(order)] : [];
  return {
    label: `Receive ${payout} in this wallet`,
    state: terminal ? (ok ? "done" : "error") : isTracked ? "active" : "pending",
    hint: hints.filter(Boolean).join(" "),
  };
}

function settlementHint(order: SwapOrder, phase: string, payout: string): string {
  const held = describeHeldDeposit(order);
  if (held) return held;
  switch (phase) {
    case "waiting":
      return isReplaced(order) ? REPLACED_DEPOSIT_TEXT : "Waiting for the deposit to be seen…";
    case "confirming":
      return "Confirming on Ethereum…";
    case "exchanging":
      return `Crediting ${payout} on Zano…`;
    case "sending":
      return `Sending ${payout} to this wallet…`;
    case "failed":
      return `The bridge reported this deposit as failed. If funds left your wallet, ${contactText({ ...order, txId: findOrderId(order) })}`;
    case "refunded":
      return "The bridge refunded this deposit to your Ethereum wallet.";
    case "expired":
      return order.expiredLocally
        ? describeSwapStatus(order, () => "").message
        : "The bridge reported this deposit as expired.";
    default:
      return "Crediting once the deposit confirms…";
  }
}

function gasHint(costEth: number | undefined, ethPriceUsd: number | null): string {
  if (!costEth || !(costEth > 0)) return "";
  const worth = formatApproxUsd(costEth, ethPriceUsd);
  return `Network fee ≈ ${costEth.toFixed(ETH_FIGURE_DECIMALS)} ETH${worth && ` (${worth})`}`;
}
