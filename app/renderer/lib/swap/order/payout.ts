// What an order pays out: a promise at a fixed rate, and an estimate at a floating one.
import { groupThousands } from "../../send/send-amount.js";
import { isReallyLess, leastPayout, plainPayout, withTicker } from "../amounts.js";
import { serviceName } from "../provider-names.js";
import { mapProviderStatus } from "../provider-status.js";
import { readCode, readForm } from "../read-values.js";
import type { TypedSwapReply } from "../typed-reply.js";
import { contactText } from "./contact-text.js";
import { payableAmount } from "./deposit.js";
import type { SwapOrder } from "./order.js";

export const payoutTicker = ({ receiveTicker, coinTo }: SwapOrder) =>
  receiveTicker || readCode(coinTo);

/** "" if there is only an estimate. */
export function promisedPayout({ asked, deposit }: SwapOrder): string {
  if (asked?.rateType !== "fixed") return "";
  // Until the provider names the payout, what the form has shown counts.
  return deposit?.payoutAmount ?? asked.payoutAmount;
}

/** "" if the reply names no payout, or one in another asset than the user chose. */
export function namedPayout(
  { coinTo }: SwapOrder,
  { amountTo, payoutAsset }: TypedSwapReply,
): string {
  const isOtherAsset = readCode(payoutAsset || coinTo) !== readCode(coinTo);
  return isOtherAsset ? "" : plainPayout(amountTo);
}

/** Why money may be missing although the provider reports the order as complete; "" if nothing speaks for that. */
export function payoutWarning(order: SwapOrder): string {
  return [describeOtherAccount(order), describeShortPayout(order)].filter(Boolean).join(" ");
}

/** Says that an order pays out less only because less was deposited. "" if that doesn't explain it. */
export function describeSmallerArrival(order: SwapOrder): string {
  const { deposit, arrivedAmount: arrived, sendTicker } = order;
  const payout = findShortPayout(order);
  if (!payout || !deposit || !arrived || !mapProviderStatus(order.status).ok) return "";
  const asked = payableAmount(order);
  if (!isReallyLess(arrived, asked)) return "";
  if (isReallyLess(payout.paid, leastPayout(payout.promised, arrived, asked))) return "";
  return `${groupThousands(arrived)} of ${withTicker(asked, sendTicker || deposit.coinFrom)} arrived, so the payout is smaller.`;
}

function describeOtherAccount(order: SwapOrder): string {
  const payout = order.depositConflict?.fields.find(({ field }) => field === "payoutAddress");
  if (!payout) return "";
  const got = readForm("address", payout.got) || "another address";
  return (
    `${serviceName(order.provider)} reports that this order paid out to ${got}, not to ` +
    `${payout.expected}. If nothing has arrived, ${contactText(order)}`
  );
}

function describeShortPayout(order: SwapOrder): string {
  const payout = findShortPayout(order);
  if (!payout || describeSmallerArrival(order)) return "";
  const { promised, paid } = payout;
  const ticker = payoutTicker(order);
  return (
    `This order promised ${withTicker(promised, ticker)}, but paid out ${withTicker(paid, ticker)}: ` +
    contactText(order)
  );
}

/** Null unless the order pays out less than it promised. */
function findShortPayout(order: SwapOrder): { promised: string; paid: string } | null {
  const promised = promisedPayout(order);
  const paid = namedPayout(order, order.envelope);
  return promised && paid && isReallyLess(paid, promised) ? { promised, paid } : null;
}
