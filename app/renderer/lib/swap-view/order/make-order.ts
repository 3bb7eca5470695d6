// Creates the order for the swap form's choice at its provider, and checks it against what the user saw.
import { createLogger } from "../../logger.js";
import { pairOf } from "../../swap/order/deposit.js";
import { createSwapOrder } from "../../swap/order/new-order.js";
import type { SwapOrder } from "../../swap/order/order.js";
import type { PayingWallet } from "../../swap/order/payability.js";
import { readUnpaidStatus } from "../../swap/provider-status.js";
import { createProviderSwap } from "../../swap/providers.js";
import { readStatus } from "../../swap/read-values.js";
import { draftOrder, quotedPayout, type SwapChoice } from "../swap-choice.js";

const log = createLogger("swap");

/** Rejects with an error worded for the user. A refused order is neither shown nor saved. */
export async function makeOrder(choice: SwapChoice, wallet: PayingWallet): Promise<SwapOrder> {
  const { side, amount, depositAmount, payoutAmount, quote } = choice;
  const { payoutAddress, payoutMemo, refundAddress } = choice;
  const { provider, rateType } = quote;
  const draft = draftOrder(choice, wallet);
  const addresses = {
    withdrawalAddress: payoutAddress,
    withdrawalExtraId: payoutMemo,
    refundAddress,
  };
  const request = { provider, ...pairOf(draft), ...addresses, amount, side, rateType };
  const reply = await createProviderSwap(request);

  const order: SwapOrder = {
    ...draft,
    ...addresses,
    txId: reply.id,
    fromNetworkLabel: choice.from.networkLabel,
    status: readUnpaidStatus(readStatus(reply.status)) || "waiting",
    envelope: reply,
  };
  const asked = {
    side,
    amount,
    depositAmount,
    payoutAmount,
    rateType,
    payoutAddress,
    payoutExtraId: payoutMemo,
  };
  const made = createSwapOrder(order, asked);
  if (!made.ok) {
    log.warn("swap order refused at creation:", provider, made.orderId || "(no id)", made.code);
    throw new Error(made.message);
  }
  // The card shows the quote's figure until the exchange names the payout.
  made.order.envelope.amountTo ||= quotedPayout(choice);
  return made.order;
}
