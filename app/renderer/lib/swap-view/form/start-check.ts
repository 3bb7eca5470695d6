// Whether a swap can start with a provider's quote, and the one note that the form shows about it.
import type { SwapQuoteRow } from "../../../../contract/records/swap.js";
import { formatUsd } from "../../amounts/dollars.js";
import { exceedsBy, formatSwapAmount, plainDecimal } from "../../swap/amounts.js";
import { formatApproxUsd } from "../../swap/prices.js";
import { providerName } from "../../swap/provider-names.js";
import type { GoodQuote } from "../../swap/quote-rows.js";
import { swapShortfallNote } from "../../swap/spendable.js";
import type { SwapHolding } from "../page.js";
import { floorForField } from "./amount-text.js";

export interface StartCheck {
  note: string;
  isError?: boolean;
  isWarning?: boolean;
  canStart: boolean;
}

export interface QuoteCheck {
  quote?: GoodQuote;
  /** In coins, "" while there is none. */
  send: string;
  receive: string;
  holding: SwapHolding | null;
  ticker: string;
  payoutTicker: string;
  priceUsd: number | null;
  isRefundMissing: boolean;
  /** How much less the swap pays out than it costs, or "". */
  loss: string;
  /** Whether `send` is less than what was typed, because no provider accepts more. */
  isReduced: boolean;
  /** The gas cost of the deposit that the user signs; 0 while it isn't known. */
  gasUsd: number;
}

/** From this percentage on, the bridge's flat fee is worth a note. */
const NOTED_FEE_PCT = 1;
const REDUCED_TEXT = "The amount was reduced: no provider takes more at once.";
const DOLLAR_COINS = ["QUSD", "USDT", "USDC", "DAI"];

export function checkQuote(check: QuoteCheck): StartCheck {
  const { quote, send, receive, holding } = check;
  const shortfall = swapShortfallNote(send, holding ?? undefined);
  if (shortfall) return { note: shortfall, isError: true, canStart: false };
  if (!quote) return { note: "", canStart: false };

  const range = describeRange(quote, check);
  if (!send || !receive || !isInRange(quote, send)) return { note: range, canStart: false };
  if (quote.requiresRefundAddress && check.isRefundMissing) {
    const note = `${providerName(quote.provider)} needs a refund address on the network you're sending from.`;
    return { note, canStart: false };
  }
  const { loss, isReduced } = check;
  const notes = [loss, isReduced && REDUCED_TEXT, describeCost(quote, check)].filter(Boolean);
  return { note: notes.join(" ") || range, isWarning: loss !== "", canStart: true };
}

/** The most that the provider accepts, rounded so that it fits the field; "" for no limit. */
export const ceilingOf = ({ max }: SwapQuoteRow) => (max > 0 ? floorForField(max) : "");

export function isAboveCeiling(row: SwapQuoteRow, send: string): boolean {
  const ceiling = ceilingOf(row);
  return ceiling !== "" && exceedsBy(send, ceiling, 0);
}

export function isBelowMin({ min }: SwapQuoteRow, send: string): boolean {
  return min > 0 && exceedsBy(plainDecimal(min), send, 0);
}

export function isInRange(row: SwapQuoteRow, send: string): boolean {
  return !isBelowMin(row, send) && !isAboveCeiling(row, send);
}

/** For these, an amount in dollars is also the amount in coins. */
export const isDollarCoin = (ticker: string) => DOLLAR_COINS.includes(ticker.toUpperCase());

function describeRange(quote: GoodQuote, { ticker, priceUsd }: QuoteCheck): string {
  const describe = (bound: string, limit: number) => {
    if (!(limit > 0)) return [];
    const worth = formatApproxUsd(limit, priceUsd);
    return [`${bound} ${formatSwapAmount(limit)} ${ticker}${worth && ` (${worth})`}`];
  };
  return [...describe("Min", quote.min), ...describe("Max", Number(ceilingOf(quote)))].join(" — ");
}

/** Mentions costs that the user may not expect. They don't prevent the swap. */
function describeCost(quote: GoodQuote, check: QuoteCheck): string {
  const { feePct = 0, bridgeFee = 0, bridgeFeeAsset = check.payoutTicker } = quote;
  // A loss that is named already contains the fee, which the quote's row shows.
  if (bridgeFee > 0 && feePct >= NOTED_FEE_PCT && !check.loss) {
    const share = `${Number(feePct.toFixed(2))}%`;
    const fee = `${bridgeFee.toFixed(2)} ${bridgeFeeAsset.toUpperCase()}`;
    return `Bridge fee: ${share} of this payout — a flat ${fee} is deducted before it lands.`;
  }
  const { gasUsd, send, ticker, priceUsd } = check;
  const worth = Number(send) * (isDollarCoin(ticker) ? 1 : (priceUsd ?? 0));
  if (!quote.requiresExternalWallet || !(worth > 0) || worth >= gasUsd) return "";
  return `Gas can reach ${formatUsd(gasUsd)} — more than this ${formatUsd(worth)} deposit is worth.`;
}
