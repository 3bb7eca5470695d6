// Describes an order's payout, for its card and for the confirmation of its deposit.
import { fallsShort, plainDecimal, withTicker } from "../../swap/amounts.js";
import { payableAmount, swapPayoutDestination } from "../../swap/order/deposit.js";
import type { SwapOrder } from "../../swap/order/order.js";
import { namedPayout, payoutTicker, promisedPayout } from "../../swap/order/payout.js";
import type { ConfirmedPayout } from "../../swap/payout-lines.js";
import { describeLoss } from "../../swap/prices.js";
import { readCode } from "../../swap/read-values.js";
import { roundForField } from "../form/amount-text.js";
import type { SwapWallet } from "../page.js";

/** Rounded exactly as on the form that created the order. */
export function describePayout(order: SwapOrder): string {
  const amount = Number(roundForField(plainDecimal(order.envelope.amountTo)));
  const text = amount > 0 ? amount.toLocaleString("en-US", { maximumFractionDigits: 8 }) : "—";
  const isEstimate = amount > 0 && order.status !== "success" && !promisedPayout(order);
  return `${isEstimate ? "≈ " : ""}${text} ${payoutTicker(order)}`;
}

/** "" unless the estimate has fallen clearly below what the user saw when they started the swap. */
export function describeFallenEstimate(order: SwapOrder): string {
  const shown = order.asked?.payoutAmount ?? "";
  const estimate = promisedPayout(order) ? "" : namedPayout(order, order.envelope);
  if (!shown || !estimate || !fallsShort(estimate, shown)) return "";
  const promised = withTicker(roundForField(shown), payoutTicker(order));
  return `This is over 1% less than the ${promised} that the form showed.`;
}

export const depositTicker = ({ sendTicker, coinFrom }: SwapOrder) =>
  sendTicker || readCode(coinFrom);

export function describeConfirmedPayout(
  order: SwapOrder,
  getPriceUsd: SwapWallet["getPriceUsd"],
): ConfirmedPayout {
  const { address, entered } = swapPayoutDestination(order);
  const loss = describeLoss(
    { amount: payableAmount(order), priceUsd: getPriceUsd(depositTicker(order)) },
    { amount: namedPayout(order, order.envelope), priceUsd: getPriceUsd(payoutTicker(order)) },
  );
  return {
    receives: describePayout(order),
    note: [describeFallenEstimate(order), loss].filter(Boolean).join(" "),
    recipient: entered ? `${entered} → ${address}` : address,
    network: readCode(order.networkTo),
    recipientMemo: order.asked?.payoutExtraId,
  };
}
