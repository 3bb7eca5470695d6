// Gets offers for the amount on the form: quotes from providers, or the partner's offer for a swap within the
// wallet's own network.
import type { QuotesAnswer } from "../../../../contract/records/swap-requests.js";
import { getProviders, getQuotes } from "../../swap/providers.js";
import type { SwapPage } from "../page.js";
import type { FormAnswers, FormReading, OfferQuestion, QuoteQuestion } from "./form-reading.js";
import type { FormState } from "./form-state.js";
import type { InnerFigures } from "./inner-swaps.js";
import { createLatestAnswer, type AnswerWait } from "./latest-answer.js";
import { areExchangesBusy, describeFailure, describeNoQuote } from "./quote-problem.js";

/** The delays after a keystroke. */
const QUOTE_PAUSE_MS = 350;
const OFFER_PAUSE_MS = 250;
/** An older quote has to be renewed before a swap starts, because prices change. */
const QUOTE_LIFE_MS = 60_000;
const NO_PROVIDER_TEXT = "Cross-chain swaps are temporarily unavailable. Please try again later.";
const SILENT_TEXT = "The exchanges aren't answering right now.";
/** One may have answered that it is too busy, or that it has paused a coin. */
const BUSY_TEXT = "The exchanges can't make an offer right now.";

export function createFormQuotes(page: SwapPage, onNews: () => void, isWatched: () => boolean) {
  const quotes = createLatestAnswer({
    fetch: fetchQuotes,
    isIncomplete: ({ areExchangesSilent }) => areExchangesSilent === true,
    onNews,
    isWatched,
  });
  const offers = createLatestAnswer<OfferQuestion, InnerFigures>({
    fetch: ({ pair, amount }) => page.inner!.getOffer(pair, amount),
    onNews,
    isWatched,
  });

  /** Answers for what the form showed before are dropped. */
  function ask(state: FormState, { typed, inner, holding }: FormReading, isTyping: boolean): void {
    const { pair, side, rateType } = state;
    if (!typed || (inner && holding?.maxAtomic === 0n)) return clear();
    if (inner) return offers.ask({ pair, amount: typed }, isTyping ? OFFER_PAUSE_MS : 0);
    const question: QuoteQuestion = {
      coinFrom: pair.from.coin,
      networkFrom: pair.from.network,
      coinTo: pair.to.coin,
      networkTo: pair.to.network,
      amount: typed,
      side,
      rateType,
      bridgeSigning: page.bridgeSigner?.kind,
    };
    quotes.ask(question, isTyping ? QUOTE_PAUSE_MS : 0);
  }

  function clear(): void {
    quotes.clear();
    offers.clear();
  }

  /** Returns why there is nothing to choose, or why offers are missing, or "". */
  function describeProblem({ inner, rows, isLoading }: FormReading, ticker: string): string {
    const { failure } = (inner ? offers : quotes).getState();
    if (failure !== undefined) return describeFailure(failure);
    const { answered } = quotes.getState();
    if (inner || isLoading || !answered) return "";
    const { answer, question } = answered;
    const reasons = [
      answer.areExchangesSilent && (areExchangesBusy(answer.quotes) ? BUSY_TEXT : SILENT_TEXT),
      !rows.length && describeNoQuote(answer.quotes, { ...question, ticker }),
    ];
    return reasons.filter(Boolean).join(" ");
  }

  return {
    ask,
    clear,
    describeProblem,
    /** Called when earlier offers may no longer hold. */
    renew(): void {
      for (const { renew } of [quotes, offers]) renew();
    },
    renewFailed(): void {
      for (const { getState, renew } of [quotes, offers]) {
        if (getState().failure !== undefined) renew();
      }
    },
    areOld: () => quotes.getAgeMs() > QUOTE_LIFE_MS,
    /** Waits for this provider only. */
    askAgain: (provider: string) =>
      quotes.askAgain((answer) => answer.quotes.some((row) => row.ok && row.provider === provider)),
    putOffer: offers.put,
    getAnswers: (): FormAnswers => ({ quotes: quotes.getState(), offers: offers.getState() }),
  };
}

async function fetchQuotes(
  question: QuoteQuestion,
  { signal, onFirst }: AnswerWait<QuotesAnswer>,
): Promise<QuotesAnswer> {
  const answer = await getQuotes(question, {
    signal,
    onFirstRows: (quotes) => onFirst({ quotes }),
  });
  if (areExchangesBusy(answer.quotes)) return { ...answer, areExchangesSilent: true };
  if (answer.quotes.length) return answer;
  const providers = await getProviders().catch(() => null);
  if (providers?.length === 0) throw new Error(NO_PROVIDER_TEXT);
  return answer;
}
