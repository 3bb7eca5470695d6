// Works out the form's current meaning, from what the user chose and typed, the wallet, prices and
// quotes.
import { NATIVE_PROVIDER_ID } from "../../../../contract/native-provider.js";
import type { QuotesAnswer, QuotesRequest } from "../../../../contract/records/swap-requests.js";
import type { SwapSide } from "../../../../contract/records/swap.js";
import { plainDecimal } from "../../swap/amounts.js";
import { isSwapPriceDoubted, swapPriceUsd } from "../../swap/prices.js";
import { type GoodQuote, quotedFigure, sortQuotes } from "../../swap/quote-rows.js";
import type { SwapHolding, SwapPage } from "../page.js";
import { coinsOfDollars, coinsOfText } from "./amount-text.js";
import type { FormState } from "./form-state.js";
import type { InnerFigures } from "./inner-swaps.js";
import type { AnswerState } from "./latest-answer.js";
import type { AssetPair, SwapDirection } from "./pair-rules.js";
import { findReducedAmount, sortByLimits } from "./provider-limits.js";

export type QuoteQuestion = Omit<QuotesRequest, "requestId"> & { side: SwapSide };

export interface OfferQuestion {
  pair: AssetPair;
  amount: string;
}

export interface FormAnswers {
  quotes: AnswerState<QuoteQuestion, QuotesAnswer>;
  /** The partner's offers for swaps within the wallet's own network. */
  offers: AnswerState<OfferQuestion, InnerFigures>;
}

export interface FormReading {
  direction: SwapDirection;
  /** Null for an asset that the wallet doesn't hold, and while its balance isn't known. */
  holding: SwapHolding | null;
  price: { from: number | null; to: number | null };
  /** Dollars can't be converted to the asset to send until its price is confirmed. */
  isPriceDoubted: boolean;
  /** Amounts in coins, "" while there are none. `typed` is what the user entered. */
  typed: string;
  send: string;
  receive: string;
  /**
   * The quotes that can be chosen, starting with the one that accepts the amount and is the best after gas, and
   * the side that they were requested for.
   */
  rows: GoodQuote[];
  rowSide: SwapSide;
  /** Until all providers have answered, it isn't known which rate is the best, nor how much can be sent. */
  haveAllAnswered: boolean;
  /** The selected quote. Missing while its provider hasn't answered. */
  quote?: GoodQuote;
  /** What has to be sent for a quote. */
  sendOf: (row?: GoodQuote) => string;
  /** The gas cost of the deposit that the user signs for a quote; 0 for none, and while it isn't known. */
  gasUsdOf: (row: GoodQuote) => number;
  /** What to send instead of an amount that is too large for every provider, or "". */
  reduced: string;
  /** Whether the stablecoin's bridge supports the pair, but was asked for a fixed rate, which it never has. */
  isBridgeLeftOut?: boolean;
  /** Set for a swap within the wallet's own network. */
  inner?: InnerFigures;
  isLoading: boolean;
  /** Whether none of the offers shown is for this amount. */
  isOutdated: boolean;
}

/** `gasEth` is the gas cost of a deposit that the user signs, for quotes that don't state it; 0 while it isn't known. */
export function readForm(
  page: SwapPage,
  state: FormState,
  answers: FormAnswers,
  gasEth: number,
): FormReading {
  const { pair, side } = state;
  const price = { from: priceOf(page, pair.from.ticker), to: priceOf(page, pair.to.ticker) };
  const isInDollars = state.isInDollars && side === "send";
  const typed = isInDollars ? coinsOfDollars(state.text, price.from) : coinsOfText(state.text);
  const direction = page.pairs.getDirection(pair);
  const { coin: coinFrom, network: networkFrom } = pair.from;
  const holding =
    direction === "out" ? page.wallet.getHolding({ coinFrom, networkFrom }, pair.to) : null;
  const isDoubted = isPriceDoubted(page, pair.from.ticker);
  const gasUsdOf = ({ requiresExternalWallet, gasEstimateEth }: GoodQuote) =>
    requiresExternalWallet ? (gasEstimateEth || gasEth) * (priceOf(page, "ETH") ?? 0) : 0;
  const sendOf = (row?: GoodQuote) => (side === "send" ? typed : plainDecimal(row?.amountFrom));
  const common = { direction, holding, price, isPriceDoubted: isDoubted, typed, sendOf, gasUsdOf };

  if (page.inner?.covers(pair)) {
    const { answered, isLoading } = answers.offers;
    const offer = isLoading ? undefined : answered?.answer;
    const inner = offer ?? page.inner.estimate(pair, typed);
    const receive = typed && inner.receives;
    const noRows = { rows: [], rowSide: "send" as const, haveAllAnswered: false, reduced: "" };
    const isOutdated = isLoading;
    return { ...common, ...noRows, send: typed, receive, inner, isLoading, isOutdated };
  }

  const { answered, isLoading } = answers.quotes;
  const rowSide = answered?.question.side ?? side;
  const answer = answered?.answer.quotes ?? [];
  const offered = answer.filter((row): row is GoodQuote => quotedFigure(row, rowSide) > 0);
  const rowPrice = rowSide === "receive" ? price.from : price.to;
  const gasOf = (row: GoodQuote) => (rowPrice ? gasUsdOf(row) / rowPrice : 0);
  const rows = sortByLimits(sortQuotes(offered, rowSide, gasOf), sendOf);
  // The bridge has no row at all for a pair that it doesn't support.
  const isBridgeLeftOut =
    answered?.question.rateType === "fixed" &&
    answer.some(({ provider, ok }) => provider === NATIVE_PROVIDER_ID && !ok);
  const wanted = state.provider || state.kept;
  const quote =
    rows.find(({ provider }) => provider === wanted) ?? (isLoading && wanted ? undefined : rows[0]);
  const send = sendOf(quote);
  const receive = side === "receive" ? typed : plainDecimal(quote?.amountTo);
  const haveAllAnswered = Boolean(answered?.isWhole) && !answered?.answer.areExchangesSilent;
  const isOutdated = isLoading && (!answered || answered.isOutdated === true);
  const isLimitKnown = side === "send" && !isLoading && haveAllAnswered;
  const reduced = isLimitKnown ? findReducedAmount(answer, typed) : "";
  const offers = { rows, rowSide, haveAllAnswered, quote, reduced, isBridgeLeftOut };
  return { ...common, ...offers, send, receive, isLoading, isOutdated };
}

/** The page's own price comes first. If that is in doubt, no other price replaces it. */
export function priceOf({ wallet }: SwapPage, ticker: string): number | null {
  return (
    wallet.getPriceUsd(ticker) ?? (wallet.isPriceDoubted(ticker) ? null : swapPriceUsd(ticker))
  );
}

export function isPriceDoubted(page: SwapPage, ticker: string): boolean {
  if (priceOf(page, ticker) !== null) return false;
  return page.wallet.isPriceDoubted(ticker) || isSwapPriceDoubted(ticker);
}
