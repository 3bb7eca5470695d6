// Describes an order's payout, for its card and for the confirmation of its deposit.
import { plainDecimal } from "../../swap/amounts.js";
import { swapPayoutDestination } from "../../swap/order/deposit.js";
import type { SwapOrder } from "../../swap/order/order.js";
import type { ConfirmedPayout } from "../../swap/payout-lines.js";
import { roundForField } from "../form/amount-text.js";

export const payoutTicker = ({ receiveTicker, coinTo = "" }: SwapOrder) => receiveTicker || coinTo;

/** Rounded exactly as on the form that created the order. */
export function describePayout(order: SwapOrder): string {
  const amount = Number(roundForField(plainDecimal(order.envelope.amountTo)));
  const text = amount > 0 ? amount.toLocaleString("en-US", { maximumFractionDigits: 8 }) : "—";
  return `${text} ${payoutTicker(order)}`;
}

export function describeConfirmedPayout(order: SwapOrder): ConfirmedPayout {
  const { address, entered } = swapPayoutDestination(order);
  return {
    receives: describePayout(order),
    recipient: entered ? `${entered} → ${address}` : address,
    recipientMemo: order.asked?.payoutExtraId,
  };
}
