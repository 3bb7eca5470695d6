// What the form stands for at this moment, from what the user chose and typed, the wallet, prices and quotes.
import { NATIVE_PROVIDER_ID } from "../../../../contract/native-provider.js";
import type { QuotesRequest } from "../../../../contract/records/swap-requests.js";
import type { SwapQuoteRow, SwapRateType, SwapSide } from "../../../../contract/records/swap.js";
import { plainDecimal } from "../../swap/amounts.js";
import { isSwapPriceDoubted, swapPriceUsd } from "../../swap/prices.js";
import { quotedFigure } from "../../swap/quote-rows.js";
import type { SwapHolding, SwapPage } from "../page.js";
import { coinsOfDollars, coinsOfText } from "./amount-text.js";
import type { InnerFigures, InnerProgress } from "./inner-swaps.js";
import type { AnswerState } from "./latest-answer.js";
import type { AssetPair, SwapDirection } from "./pair-rules.js";
import { findReducedAmount, sortByLimits } from "./provider-limits.js";

export interface FormState {
  pair: AssetPair;
  /** The field in which the user typed, and its text. The other one shows what the quote comes to. */
  side: SwapSide;
  text: string;
  /** The amount to send is typed and shown in dollars. */
  isInDollars: boolean;
  /** "MAX" wrote the amount. */
  isMax: boolean;
  /** The user is still in the field, so nothing else writes there. */
  isTyping: boolean;
  rateType: SwapRateType;
  /** A provider takes no more than this amount, which stands in place of a larger one. */
  isReduced: boolean;
  /** The one that the user chose; "" leaves the choice to the form. */
  provider: string;
  /** The form's choice that a user has started with, or was about to, while better quotes came. */
  kept?: { question: QuoteQuestion; provider: string };
  payout: { address: string; memo: string; error: string };
  refund: { address: string; error: string; isOpen: boolean };
  /** How the last attempt to start ended. */
  problem: string;
  progress?: InnerProgress;
}

export type QuoteQuestion = Omit<QuotesRequest, "requestId"> & { side: SwapSide };
export type GoodQuote = Extract<SwapQuoteRow, { ok: true }>;

export interface OfferQuestion {
  pair: AssetPair;
  amount: string;
}

export interface FormAnswers {
  quotes: AnswerState<QuoteQuestion, SwapQuoteRow[]>;
  /** Of a swap within the wallet's own network. */
  offers: AnswerState<OfferQuestion, InnerFigures>;
}

export interface FormReading {
  direction: SwapDirection;
  /** Null for what the wallet doesn't hold, and while its balance isn't known. */
  holding: SwapHolding | null;
  price: { from: number | null; to: number | null };
  /** Dollars can't be turned into what is sent until its price is confirmed. */
  isPriceDoubted: boolean;
  /** Amounts in coins, "" while there are none. The first is what the user typed. */
  typed: string;
  send: string;
  receive: string;
  /** Those that can be chosen, the best that takes the amount first, and the side for which they were asked. */
  rows: GoodQuote[];
  rowSide: SwapSide;
  /** Before all have answered nobody knows whose rate is the best. */
  haveAllAnswered: boolean;
  /** The selected one. None while the provider that the user chose hasn't answered. */
  quote?: GoodQuote;
  /** What to send instead of an amount that is too much for every provider, or "". */
  reduced: string;
  /** The stablecoin's bridge carries the pair, but was asked for a fixed rate, which it never has. */
  isBridgeLeftOut?: boolean;
  /** Set for a swap within the wallet's own network. */
  inner?: InnerFigures;
  isLoading: boolean;
  /** Nothing that shows was offered for this amount. */
  isOutdated: boolean;
}

export function readForm(page: SwapPage, state: FormState, answers: FormAnswers): FormReading {
  const { pair, side } = state;
  const price = { from: priceOf(page, pair.from.ticker), to: priceOf(page, pair.to.ticker) };
  const isInDollars = state.isInDollars && side === "send";
  const typed = isInDollars ? coinsOfDollars(state.text, price.from) : coinsOfText(state.text);
  const direction = page.pairs.getDirection(pair);
  const { coin: coinFrom, network: networkFrom } = pair.from;
  const holding = direction === "out" ? page.wallet.getHolding({ coinFrom, networkFrom }) : null;
  const isDoubted = isPriceDoubted(page, pair.from.ticker);
  const common = { direction, holding, price, isPriceDoubted: isDoubted, typed };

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
  const answer = answered?.answer ?? [];
  const sendOf = (row?: GoodQuote) => (side === "send" ? typed : plainDecimal(row?.amountFrom));
  const rows = sortByLimits(
    answer.filter((row): row is GoodQuote => row.ok && quotedFigure(row, rowSide) > 0),
    sendOf,
  );
  // Of a pair that it doesn't carry, the bridge has no row at all.
  const isBridgeLeftOut =
    answered?.question.rateType === "fixed" &&
    answer.some(({ provider, ok }) => provider === NATIVE_PROVIDER_ID && !ok);
  const kept = answered?.question === state.kept?.question ? state.kept?.provider : undefined;
  const wanted = rows.find(({ provider }) => provider === (state.provider || kept));
  const quote = wanted ?? (isLoading && state.provider ? undefined : rows[0]);
  const send = sendOf(quote);
  const receive = side === "receive" ? typed : plainDecimal(quote?.amountTo);
  const haveAllAnswered = Boolean(answered?.isWhole);
  const isOutdated = isLoading && (!answered || answered.isOutdated === true);
  const reduced = side === "send" && !isLoading ? findReducedAmount(answer, typed) : "";
  const offers = { rows, rowSide, haveAllAnswered, quote, reduced, isBridgeLeftOut };
  return { ...common, ...offers, send, receive, isLoading, isOutdated };
}

/** The page's own price comes first, and a doubt of it holds. */
export function priceOf({ wallet }: SwapPage, ticker: string): number | null {
  return (
    wallet.getPriceUsd(ticker) ?? (wallet.isPriceDoubted(ticker) ? null : swapPriceUsd(ticker))
  );
}

export function isPriceDoubted(page: SwapPage, ticker: string): boolean {
  if (priceOf(page, ticker) !== null) return false;
  return page.wallet.isPriceDoubted(ticker) || isSwapPriceDoubted(ticker);
}
