// What the form passes on when the user starts a swap, and the draft of the order for it.
import type { SwapQuote, SwapSide } from "../../../contract/records/swap.js";
import type { SwapOrder } from "../swap/order/order.js";
import type { PayingWallet } from "../swap/order/payability.js";
import type { SwapAsset } from "../swap/swap-assets.js";
import type { SwapDirection } from "./form/pair-rules.js";

/** A swap as it was when the user pressed the button. Amounts are decimal strings in units of their asset. */
export interface SwapChoice {
  from: SwapAsset;
  to: SwapAsset;
  direction: SwapDirection;
  /** The amount that was typed, and its side. */
  side: SwapSide;
  amount: string;
  /** What has to be sent, as shown to the user. */
  depositAmount: string;
  /** The least that has to arrive in return: what the user was shown, without the digits that the form rounds off. */
  payoutAmount: string;
  quote: SwapQuote;
  payoutAddress: string;
  payoutMemo: string;
  refundAddress: string;
}

/** What arrives, while only the quote states it. For display only. */
export function quotedPayout({ side, amount, quote }: SwapChoice): number {
  return side === "receive" ? Number(amount) : quote.amountTo;
}

/**
 * The part that all orders have in common, before any request is made. The provider's reply or the bridge's
 * deposit adds the rest.
 */
export function draftOrder(
  choice: SwapChoice,
  { walletFile, firstAddress }: PayingWallet,
): SwapOrder {
  const { from, to, direction, quote, payoutAddress } = choice;
  return {
    provider: quote.provider,
    walletFile,
    walletAddress: firstAddress,
    direction,
    coinFrom: from.coin,
    networkFrom: from.network,
    coinTo: to.coin,
    networkTo: to.network,
    sendTicker: from.ticker,
    receiveTicker: to.ticker,
    withdrawalAddress: payoutAddress,
    rate: quote.rate,
    status: "waiting",
    startedAt: Date.now(),
    hasOwnTexts: true,
    envelope: {},
  };
}
