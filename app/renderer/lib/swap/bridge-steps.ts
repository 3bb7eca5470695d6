// Describes what a deposit to the stablecoin's bridge is doing while its wallet signs, for the order's status
// line.
import type {
  BridgeStepEvent,
  UnconfirmedBroadcast,
} from "../../../contract/records/bridge-deposit.js";
import { minutesUntil } from "../amounts/time-text.js";
import type { SwapOrder } from "./order/order.js";
import { readText } from "./read-values.js";

/** The reported steps of the order's deposit, oldest first. */
export function bridgeSteps({ signSteps = [] }: Pick<SwapOrder, "signSteps">): BridgeStepEvent[] {
  return signSteps as unknown as BridgeStepEvent[];
}

export function describeSigning(
  order: SwapOrder,
  now?: number,
): { state: "active" | "error"; message: string } {
  if (order.signError) return { state: "error", message: order.signError };
  const texts = bridgeSteps(order)
    .map((step) => bridgeStepText(step, now))
    .filter(Boolean);
  return { state: "active", message: texts.at(-1) ?? "Preparing your deposit…" };
}

/** "" for a step that leaves the line unchanged: the wallet signs by itself, so a cost would only flash up. */
function bridgeStepText(step: BridgeStepEvent, now?: number): string {
  switch (step.step) {
    case "prepare":
      return "Preparing your deposit…";
    case "preflight":
      return "Checking the bridge contracts…";
    case "approve":
      return `${readText(step.label).replace(/ in your wallet$/i, "") || "Approving the token"}…`;
    case "approveSent":
      return step.broadcastUnconfirmed
        ? `Approval signed, but ${describeUnconfirmed(step, now)}`
        : "Approval sent — waiting for it to confirm on Ethereum…";
    case "deposit":
      return "Signing the bridge deposit…";
    case "depositSent":
      return step.broadcastUnconfirmed
        ? `Deposit signed, but ${describeUnconfirmed(step, now)} Do not start another deposit until this one is settled.`
        : "Deposit sent — waiting for it to confirm…";
    default:
      return "";
  }
}

function describeUnconfirmed(step: UnconfirmedBroadcast, now?: number): string {
  const refusal = readText(step.refusal);
  if (refusal) {
    return `an Ethereum node refused it (${refusal}). The wallet is still checking whether another endpoint received it.`;
  }
  const span = minutesUntil(step.resendUntil, now);
  return `no Ethereum endpoint has confirmed receiving it yet. The wallet keeps sending it${span && ` for up to ${span}`}.`;
}
