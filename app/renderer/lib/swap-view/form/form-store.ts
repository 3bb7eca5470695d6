// Holds the state of the swap form, and gets the quotes, prices and limits that each change of it requires.
import { getWcSession } from "../../swap/outside-wallet.js";
import { ensureSwapPrices } from "../../swap/prices.js";
import type { SwapPage } from "../page.js";
import { limitAmount } from "./amount-limits.js";
import { createBridgeGas } from "./bridge-gas.js";
import { describeForm } from "./describe-form.js";
import type { SwapFormFigures } from "./figures.js";
import { createFormQuotes } from "./form-quotes.js";
import { isPriceDoubted, priceOf, readForm } from "./form-reading.js";
import {
  changePair,
  createFormState,
  dropDollars,
  emptyForm,
  type FormState,
  isSamePair,
} from "./form-state.js";
import type { AssetPair } from "./pair-rules.js";
import { describeFailure } from "./quote-problem.js";
import { readRateType } from "./rate-type.js";
import { isInRange } from "./start-check.js";

export interface FormStoreOptions {
  page: SwapPage;
  /** Called when any figure has changed. */
  onChange: () => void;
  /** Whether the view is visible and the wallet unlocked. */
  isWatched: () => boolean;
  /** Whether the pointer or the focus is on the button that starts the swap. */
  isAboutToStart: () => boolean;
}

export type FormStore = ReturnType<typeof createFormStore>;
type Edit = (state: FormState) => FormState;

export function createFormStore({ page, onChange, isWatched, isAboutToStart }: FormStoreOptions) {
  let state = createFormState(page.pairs.restore(), readRateType(page.chain));
  /** What the form shows while a swap is being made, and the change that waits for its end. */
  let held: SwapFormFigures | null = null;
  let waiting: Edit | null = null;
  /** The wallet that the form is being filled in for; "" while none is open. */
  let filledFor = getOpenWallet();
  /** Whether an Ethereum wallet outside the application is connected. */
  let isPaired = false;
  const quotes = createFormQuotes(page, takeQuotes, isWatched);
  const gas = createBridgeGas(takeNews);

  function getOpenWallet(): string {
    return page.wallet.isUnlocked() ? page.wallet.getFile() : "";
  }

  const read = () => readForm(page, state, quotes.getAnswers(), gas.getCostEth());

  function describe(): SwapFormFigures {
    const reading = read();
    const problem = quotes.describeProblem(reading, state.pair.from.ticker);
    return describeForm(state, reading, { page, problem, isPaired });
  }

  /** Otherwise the next wallet would open with the previous one's recipient and amount. */
  function forgetOtherWallet(): void {
    const openWallet = getOpenWallet();
    if (openWallet === filledFor) return;
    if (filledFor) state = emptyForm(state);
    filledFor = openWallet;
  }

  /** Once this has run, no swap can start with a quote for another amount. */
  function update(news: Partial<FormState> = {}, isTyping = false): void {
    state = { ...state, ...news };
    if (held) return onChange();
    forgetOtherWallet();
    state = limitAmount(state, read());
    const reading = read();
    const { quote, typed, isOutdated } = reading;
    if (quote?.requiresExternalWallet && !quote.gasEstimateEth) void gas.refresh();
    const kept = quote && !isOutdated ? quote.provider : state.kept;
    state = { ...state, kept, provider: typed ? state.provider : "" };
    quotes.ask(state, reading, isTyping);
    onChange();
  }

  /** News may make another quote the best, but mustn't replace one that the user is about to accept. */
  function takeNews(): void {
    const isKept = held !== null || read().isLoading || isAboutToStart();
    update(isKept ? {} : { kept: "" });
  }

  function takeQuotes(): void {
    const { quote, send, isLoading } = read();
    // The user's choice stays as long as its provider accepts the amount.
    const isLost = quote?.provider !== state.provider || !isInRange(quote, send);
    if (!held && !isLoading && isLost) state = { ...state, provider: "" };
    takeNews();
  }

  /** Applies a change of the user's, unless a swap is being made. */
  function change(edit: Edit, isTyping = false): void {
    if (held) return onChange();
    forgetOtherWallet();
    const { pair } = state;
    quotes.renewFailed();
    state = edit({ ...state, problem: "", progress: undefined, kept: "" });
    if (state.pair !== pair) {
      page.pairs.save(state.pair);
      quotes.clear();
      void loadLimits();
    }
    if (state.pair !== pair || state.isInDollars) void loadPrices();
    update({}, isTyping);
  }

  function setPair(next: AssetPair): void {
    if (isSamePair(next, state.pair)) return;
    const { typed } = read();
    const priceUsd = priceOf(page, next.from.ticker);
    const isInner = Boolean(page.inner?.covers(next));
    change((current) => changePair(current, next, { typed, priceUsd, isInner }));
  }

  async function loadPrices(): Promise<void> {
    const { pair } = state;
    const gasTickers = page.bridgeSigner ? ["ETH"] : [];
    await ensureSwapPrices([pair.from.ticker, pair.to.ticker, ...gasTickers]);
    if (held || state.pair !== pair) return;
    const { ticker } = pair.from;
    // An amount typed in dollars waits until a price in doubt is confirmed.
    const isWaiting = state.side === "send" && isPriceDoubted(page, ticker);
    if (!priceOf(page, ticker) && !isWaiting) state = dropDollars(state);
    takeNews();
  }

  /** Loads the limits of swaps within the wallet's own network. */
  async function loadLimits(): Promise<void> {
    if (!page.inner?.covers(state.pair)) return;
    await page.inner.refresh().catch((error) => update({ problem: describeFailure(error) }));
  }

  /** Freezes the form while a swap is being made. `make` returns what has changed by then, and never rejects. */
  async function hold(label: string, make: () => Promise<Partial<FormState>>): Promise<void> {
    state = { ...state, problem: "", progress: undefined };
    held = { ...describe(), start: { label, isEnabled: false }, isHeld: true };
    onChange();
    const news = await make();
    held = null;
    update(news);
    if (waiting) change(waiting);
    waiting = null;
  }

  async function followPairing(): Promise<void> {
    const take = ({ connected }: { connected: boolean }) => {
      isPaired = connected;
      onChange();
    };
    zano.onWcSession(take);
    take(await getWcSession());
  }

  page.wallet.onChange(() => {
    takeNews();
    // The user may be waiting for the price.
    if (isPriceDoubted(page, state.pair.from.ticker)) void loadPrices();
  });
  page.inner?.onChange(() => update());
  if (page.bridgeSigner?.kind === "walletconnect") void followPairing();

  return {
    getState: () => state,
    read,
    getFigures: () => (held ? { ...held, progress: state.progress } : describe()),
    /** Whether the swap could start, also while the form is frozen. */
    canStart: () => describe().start.isEnabled,
    quotes,
    update,
    change,
    setPair,
    hold,
    /** Like `change`, but waits for the end of a swap that is being made. */
    changeLater(edit: Edit): void {
      if (held) waiting = edit;
      else change(edit);
    },
    /** Requests every figure again. */
    renew(): void {
      page.wallet.refresh();
      quotes.renew();
      change((current) => ({ ...current, result: undefined }));
      void loadPrices();
      void loadLimits();
    },
  };
}
