// Asks before a swap that may pay once more for one that its provider can still carry out.
import { exceedsBy, withTicker } from "../../swap/amounts.js";
import { recordedDeposit } from "../../swap/order/deposit.js";
import {
  hasSignsOfPayment,
  isDepositInDoubt,
  isFollowed,
  isPaidElsewhere,
} from "../../swap/order/following.js";
import type { SwapOrder } from "../../swap/order/order.js";
import { isPayTimeOver } from "../../swap/order/payability.js";
import { depositPaymentState, isReplaced, isWaiting } from "../../swap/order/payment-state.js";
import { orderIdText } from "../../swap/order/tx-ids.js";
import type { SwapOrderStore } from "../../swap/order-store.js";
import { providerName } from "../../swap/provider-names.js";
import { askYesOrNo } from "../../ui/question.js";
import type { DepositPayer } from "../page.js";
import type { SwapChoice } from "../swap-choice.js";
import { hasDepositFailed } from "./describe-order.js";

/** The same payout costs a little more or less with each quote. */
const SAME_AMOUNT_LIMIT_PPM = 20_000;

/** Returns true at once if there is no such order. */
export async function maySwapAgain(
  choice: SwapChoice,
  { history }: Pick<SwapOrderStore, "history">,
  { findTrouble }: DepositPayer,
): Promise<boolean> {
  const orders = history.list().flatMap(({ envelope }) => envelope ?? []);
  const earlier = orders.find(
    (order) => isOpenSwapOf(choice, order) && !hasDepositFailed(order, findTrouble),
  );
  if (!earlier) return true;
  const name = providerName(earlier.provider);
  const ticker = choice.from.ticker;
  const deposit = withTicker(recordedDeposit(earlier).amount, ticker);
  const isPaid = hasSignsOfPayment(earlier) && !isReplaced(earlier);
  const condition = isPaid ? "" : "if you have paid for it, ";
  return askYesOrNo({
    id: "swapAgainDialog",
    title: `Swap another ${withTicker(choice.depositAmount, ticker)}?`,
    text: `Your earlier swap of ${deposit} is still open: ${condition}${name} may still carry it out or refund it (order id ${orderIdText(earlier.txId)}).`,
    consequence: "This would be a second swap, with a deposit of its own.",
    yes: "Swap again",
    isDangerous: true,
  });
}

/** Whether the order may have been paid with the same deposit, and its outcome is unknown. */
export function isOpenSwapOf(choice: SwapChoice, order: SwapOrder): boolean {
  return isUnresolved(order) && isSameDeposit(order, choice);
}

function isUnresolved(order: SwapOrder): boolean {
  // A deposit to the bridge is in the history from the moment its wallet may send it.
  const isBeingSent = order.route === "bridge" && !order.payTxId;
  const isUnconfirmed =
    isBeingSent || depositPaymentState(order) === "unknown" || isReplaced(order);
  const mayBeLate = isPaidElsewhere(order) && isPayTimeOver(order);
  return (
    (isWaiting(order) && (isUnconfirmed || mayBeLate)) ||
    (isDepositInDoubt(order) && isFollowed(order))
  );
}

function isSameDeposit(order: SwapOrder, { from, depositAmount }: SwapChoice): boolean {
  const { coinFrom, networkFrom, amount } = recordedDeposit(order);
  const isSameAsset = coinFrom === from.coin && networkFrom === from.network;
  return isSameAsset && amount !== "" && isNearly(amount, depositAmount);
}

const isNearly = (one: string, other: string) =>
  !exceedsBy(one, other, SAME_AMOUNT_LIMIT_PPM) && !exceedsBy(other, one, SAME_AMOUNT_LIMIT_PPM);
