// What the form hands on when the user starts a swap, and the order that comes of it.
import type { SwapQuote, SwapSide } from "../../../contract/records/swap.js";
import type { SwapOrder } from "../swap/order/order.js";
import type { SwapAsset } from "../swap/swap-assets.js";
import type { SwapDirection } from "./form/pair-rules.js";

/** A swap as it stood when the user pressed the button. Amounts are decimal text in units of their asset. */
export interface SwapChoice {
  from: SwapAsset;
  to: SwapAsset;
  direction: SwapDirection;
  /** The amount that was typed, and its side. */
  side: SwapSide;
  amount: string;
  /** What has to be sent, as the user saw it. */
  depositAmount: string;
  /** The least that has to arrive for it: what the user saw, without digits that the form rounds. */
  payoutAmount: string;
  quote: SwapQuote;
  payoutAddress: string;
  payoutMemo: string;
  refundAddress: string;
}

/** What arrives, as long as only the quote tells. For display only. */
export function quotedPayout({ side, amount, quote }: SwapChoice): number {
  return side === "receive" ? Number(amount) : quote.amountTo;
}

/** Nobody has been asked for anything yet: whoever carries the order out adds his part. */
export function draftOrder(choice: SwapChoice, walletFile: string): SwapOrder {
  const { from, to, direction, quote, payoutAddress } = choice;
  return {
    provider: quote.provider,
    walletFile,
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
    envelope: {},
  };
}
