// The order that comes of the swap form: made at its provider, and held against what the user saw.
import { createLogger } from "../../logger.js";
import { createSwapOrder } from "../../swap/order/new-order.js";
import type { SwapOrder } from "../../swap/order/order.js";
import { createProviderSwap } from "../../swap/providers.js";
import { readStatus } from "../../swap/read-values.js";
import type { SwapChoice } from "../form/figures.js";
import type { SwapWallet } from "../page.js";

const log = createLogger("swap");

/** Fails with a sentence for the user. Nothing of an order that is refused is shown or kept. */
export async function makeOrder(choice: SwapChoice, wallet: SwapWallet): Promise<SwapOrder> {
  const { from, to, direction, side, amount, depositAmount, quote } = choice;
  const { provider, rateType } = quote;
  const walletFile = wallet.getFile();
  const pair = {
    coinFrom: from.coin,
    networkFrom: from.network,
    coinTo: to.coin,
    networkTo: to.network,
  };
  const addresses = {
    withdrawalAddress: choice.payoutAddress,
    withdrawalExtraId: choice.payoutMemo,
    refundAddress: choice.refundAddress,
  };
  const reply = await createProviderSwap({
    provider,
    ...pair,
    ...addresses,
    amount,
    side,
    rateType,
  });

  const order: SwapOrder = {
    txId: reply.id,
    provider,
    walletFile,
    direction,
    ...pair,
    ...addresses,
    sendTicker: from.ticker,
    receiveTicker: to.ticker,
    fromNetworkLabel: from.networkLabel,
    rate: reply.rate || quote.rate,
    status: readStatus(reply.status) || "waiting",
    startedAt: Date.now(),
    envelope: reply,
  };
  const { payoutAddress, payoutMemo: payoutExtraId } = choice;
  const made = createSwapOrder(order, {
    side,
    amount,
    depositAmount,
    payoutAddress,
    payoutExtraId,
  });
  if (made.ok) return made.order;
  log.warn("swap order refused at creation:", provider, made.orderId || "(no id)", made.code);
  throw new Error(made.message);
}
