// The swap form: what the user has typed, the quotes for it, and whether it can start.
import type { SwapQuote, SwapSide } from "../../../../contract/records/swap.js";
import { exceedsBy, plainDecimal } from "../../swap/amounts.js";
import { isSameAsset } from "../../swap/asset-catalogue.js";
import { getWcSession } from "../../swap/outside-wallet.js";
import { ensureSwapPrices } from "../../swap/prices.js";
import { providerMeta } from "../../swap/provider-names.js";
import { loadBridgePayoutAssets, SwapRequestError } from "../../swap/providers.js";
import { FIELD_DECIMALS } from "../../swap/spendable.js";
import type { ResultFigures } from "../order/figures.js";
import type { SwapPage } from "../page.js";
import type { SwapChoice } from "../swap-choice.js";
import { findExceededMax, findMax, findReduction } from "./amount-limits.js";
import { coinsOfText, dollarsOfCoins, editAmount, floorForField } from "./amount-text.js";
import { createBridgeGas } from "./bridge-gas.js";
import { describeForm } from "./describe-form.js";
import type { SwapFormActions, SwapFormFigures } from "./figures.js";
import { createFormQuotes } from "./form-quotes.js";
import {
  isPriceDoubted,
  priceOf,
  readForm,
  type FormState,
  type OfferQuestion,
} from "./form-reading.js";
import type { AssetPair } from "./pair-rules.js";
import { describeCodeProblem, describePayoutProblem } from "./payout-problem.js";
import { describeFailure } from "./quote-problem.js";
import { readRateType, saveRateType } from "./rate-type.js";
import { describeWorseQuote } from "./renewed-quote.js";
import { isDollarCoin, isInRange } from "./start-check.js";

export interface SwapFormOptions {
  page: SwapPage;
  /**
   * Resolves once the order is on the card, or the user has backed out. Rejects with an error worded for the
   * user, which the form shows.
   */
  start: (choice: SwapChoice) => Promise<void>;
  /** Called when any figure has changed. */
  onChange: () => void;
  /** Whether the view is visible and the wallet unlocked. */
  isWatched: () => boolean;
  /** Whether the pointer or the focus is on the button that starts the swap. */
  isAboutToStart: () => boolean;
}

export interface SwapForm {
  getFigures: () => SwapFormFigures;
  /** The result of a swap within the wallet's own network, until the form is emptied. */
  getResult: () => ResultFigures | null;
  actions: SwapFormActions;
  /** Call this when the Swap view opens: it loads prices, fees and limits. */
  opened: () => void;
  /** Empties everything but the pair and its settings. */
  reset: () => void;
  /** Fills in a swap that another page hands over. */
  fill: (swap: FilledSwap) => void;
}

export interface FilledSwap extends AssetPair {
  amount: string;
  payoutAddress: string;
  /** The provider whose offer was chosen there. */
  chosen?: Pick<SwapQuote, "provider" | "rateType">;
}

const USD_DECIMALS = 2;
const NO_ADDRESS_TEXT = "Wallet address is not ready yet. Refresh the wallet and try again.";

export function createSwapForm(options: SwapFormOptions): SwapForm {
  const { page, start, onChange, isWatched, isAboutToStart } = options;
  const state: FormState = {
    pair: page.pairs.restore(),
    rateType: readRateType(page.chain),
    isInDollars: false,
    ...emptyFields(),
  };
  /** What the form shows while a swap is being made. */
  let held: SwapFormFigures | null = null;
  let result: ResultFigures | null = null;
  let hasPicked = false;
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

  const getFigures = () => (held ? { ...held, progress: state.progress } : describe());

  /** Otherwise the next wallet would open with the previous one's recipient and amount. */
  function forgetOtherWallet(): void {
    const openWallet = getOpenWallet();
    if (openWallet === filledFor) return;
    if (filledFor) empty();
    filledFor = openWallet;
  }

  function empty(): void {
    result = null;
    Object.assign(state, emptyFields());
  }

  /** Once this has run, no swap can start with a quote for another amount. */
  function refresh(isTyping = false): void {
    if (held) return onChange();
    forgetOtherWallet();
    const max = findExceededMax(state, read());
    if (max) writeSend(max);
    const reduction = findReduction(state, read());
    if (reduction) {
      writeSend(reduction);
      state.isReduced = true;
    }
    const reading = read();
    const { quote, typed, isOutdated } = reading;
    if (quote?.requiresExternalWallet && !quote.gasEstimateEth) void gas.refresh();
    if (quote && !isOutdated) state.kept = quote.provider;
    if (!typed) state.provider = "";
    quotes.ask(state, reading, isTyping);
    onChange();
  }

  function takeQuotes(): void {
    const { quote, send, isLoading } = read();
    // The user's choice stays as long as its provider accepts the amount.
    const isLost = quote?.provider !== state.provider || !isInRange(quote, send);
    if (!held && !isLoading && isLost) state.provider = "";
    takeNews();
  }

  /** Anything that arrives late may make another quote the best, but mustn't replace one that is about to be accepted. */
  function takeNews(): void {
    if (!held && !isAboutToStart()) state.kept = "";
    refresh();
  }

  /** Ignores the user's changes while a swap is being made. */
  function change(edit: () => void, isTyping = false): void {
    if (held) return onChange();
    state.problem = "";
    state.progress = undefined;
    state.kept = "";
    quotes.renewFailed();
    edit();
    refresh(isTyping);
  }

  function typeAmount(side: SwapSide, typed: string): void {
    const { amount, isReadOnly } = getFigures()[side === "send" ? "from" : "to"];
    const isInDollars = side === "send" && state.isInDollars;
    const ownDecimals = side === "send" ? read().holding?.decimals : undefined;
    const coinDecimals = Math.min(ownDecimals ?? FIELD_DECIMALS, FIELD_DECIMALS);
    const text = editAmount(amount, typed, isInDollars ? USD_DECIMALS : coinDecimals);
    // The view removes what doesn't belong in the field.
    if (isReadOnly || text === amount) return onChange();
    change(
      () => Object.assign(state, { side, text, isMax: false, isReduced: false, isTyping: true }),
      true,
    );
    if (isInDollars) void loadPrices();
  }

  function stepAmount(isUp: boolean): void {
    const [step, decimals] = state.isInDollars ? [1, USD_DECIMALS] : [page.wheelStep!, 1];
    const amount = Number(getFigures().from.amount) + (isUp ? step : -step);
    const text = plainDecimal(amount.toFixed(decimals));
    const max = state.isInDollars ? "" : findMax(read());
    typeAmount("send", text && max && exceedsBy(text, max, 0) ? max : text);
  }

  function writeSend(coins: string): void {
    const priceUsd = priceOf(page, state.pair.from.ticker);
    if (!priceUsd) state.isInDollars = false;
    state.side = "send";
    state.text = state.isInDollars && priceUsd ? dollarsOfCoins(coins, priceUsd) : coins;
  }

  function setPair(next: AssetPair): void {
    const { pair, side } = state;
    const keepsFrom = isSameAsset(next.from, pair.from);
    const keepsTo = isSameAsset(next.to, pair.to);
    if (keepsFrom && keepsTo) return;
    const isTurned = isSameAsset(next.from, pair.to) && isSameAsset(next.to, pair.from);
    const { typed } = read();
    Object.assign(state, { pair: next, provider: "", isMax: false, isReduced: false });
    quotes.clear();

    // An amount stays with its asset. If that asset is replaced, the typed amount counts in the new one.
    if (isTurned && side === "receive") writeSend(typed);
    else if (isTurned) Object.assign(state, { side: "receive", text: typed });
    else if (!keepsFrom && !keepsTo) Object.assign(state, { side: "send", text: "" });
    if (state.side === "receive" && page.inner?.covers(next)) {
      Object.assign(state, { side: "send", text: "" });
    }
    if (isDollarCoin(next.from.ticker)) state.isInDollars = false;

    // A memo belongs to an account on one network, and so does the address for refunds.
    if (!keepsTo) state.payout = { ...state.payout, memo: "", error: "" };
    if (!keepsFrom) state.refund = emptyFields().refund;
    void loadPrices();
    void loadLimits();
  }

  function choosePair(next: AssetPair): void {
    change(() => {
      hasPicked = true;
      setPair(next);
      page.pairs.save(next);
    });
  }

  /** The saved pair may contain an asset that only the stablecoin's bridge offers. */
  async function restorePair(): Promise<void> {
    await loadBridgePayoutAssets();
    if (!held && !hasPicked && !state.text) setPair(page.pairs.restore());
    onChange();
  }

  async function loadPrices(): Promise<void> {
    const { pair } = state;
    const gasTickers = page.bridgeSigner ? ["ETH"] : [];
    await ensureSwapPrices([pair.from.ticker, pair.to.ticker, ...gasTickers]);
    if (held || state.pair !== pair) return;
    const { ticker } = pair.from;
    // An amount typed in dollars waits until a price in doubt is confirmed.
    const isWaiting = state.side === "send" && isPriceDoubted(page, ticker);
    // Without a price to convert them, dollars mustn't be read as coins.
    if (state.isInDollars && !priceOf(page, ticker) && !isWaiting) {
      state.isInDollars = false;
      if (state.side === "send") state.text = "";
    }
    takeNews();
  }

  /** Loads the limits of swaps within the wallet's own network. */
  async function loadLimits(): Promise<void> {
    if (!page.inner?.covers(state.pair)) return;
    try {
      await page.inner.refresh();
    } catch (error) {
      state.problem = describeFailure(error);
      onChange();
    }
  }

  async function followPairing(): Promise<void> {
    const take = ({ connected }: { connected: boolean }) => {
      isPaired = connected;
      onChange();
    };
    zano.onWcSession(take);
    take(await getWcSession());
  }

  async function press(): Promise<void> {
    state.payout.error = "";
    // The wallet and the prices may have changed without an event.
    refresh();
    if (!getFigures().start.isEnabled) return;
    const { direction, typed, send, receive, quote, inner } = read();
    const { pair, side, payout, refund } = state;
    if (inner) return swapWithin({ pair, amount: typed }, receive);

    if (direction !== "in") payout.error = describePayoutProblem(payout, pair.to);
    const isRefundShown = getFigures().refund !== undefined;
    refund.error = isRefundShown ? describeCodeProblem(refund.address, pair.from) : "";
    if (payout.error || refund.error) return onChange();

    const wallet = getOpenWallet();
    hold("Creating swap…");
    try {
      const ownAddress = page.wallet.getAddress() || (await page.wallet.loadAddress());
      if (getOpenWallet() !== wallet) return;
      if (!ownAddress && direction !== "through") throw new Error(NO_ADDRESS_TEXT);
      const choice: SwapChoice = {
        ...pair,
        direction,
        side,
        amount: typed,
        depositAmount: send,
        payoutAmount: side === "receive" ? typed : floorForField(quote!.amountTo),
        quote: quote!,
        payoutAddress: direction === "in" ? ownAddress : payout.address.trim(),
        payoutMemo: direction === "in" ? "" : payout.memo.trim(),
        refundAddress: direction === "out" ? ownAddress : refund.address.trim(),
      };
      if (quotes.areOld()) {
        await quotes.askAgain(quote!.provider);
        if (getOpenWallet() !== wallet) return;
        const renewed = read().quote;
        // The form itself shows why there is no quote any more, or why it can't be used.
        if (!renewed || !describe().start.isEnabled) return;
        state.problem = describeWorseQuote(choice, renewed);
        if (state.problem) return;
        choice.quote = renewed;
      }
      await start(choice);
    } catch (error) {
      // All other errors explain themselves why nothing was started.
      const isRequest = error instanceof SwapRequestError;
      state.problem = isRequest ? describeFailure(error) : (error as Error).message;
      // An order is refused if its provider's price has moved away from the quote.
      quotes.renew();
    } finally {
      release();
    }
  }

  async function swapWithin(question: OfferQuestion, shown: string): Promise<void> {
    hold("Swap In Progress");
    const { pair, amount } = question;
    const end = await page.inner!.swap(pair, amount, shown, (progress) => {
      state.progress = progress;
      onChange();
    });
    // If the progress is still active, the user has backed out.
    if (state.progress?.state === "active") state.progress = undefined;
    quotes.clear();
    if (end.outcome !== "stopped") state.text = "";
    else if (end.offer) quotes.putOffer(question, end.offer);
    if (end.outcome === "sent") {
      result = {
        received: end.received,
        sent: end.sent,
        provider: providerMeta(page.inner!.provider.id).name,
        orderId: end.txId,
        explorerUrl: end.explorerUrl,
      };
    }
    release();
  }

  function hold(label: string): void {
    state.problem = "";
    state.progress = undefined;
    held = { ...describe(), start: { label, isEnabled: false }, isHeld: true };
    onChange();
  }

  function release(): void {
    held = null;
    refresh();
  }

  const actions: SwapFormActions = {
    typeAmount,
    leaveAmount() {
      state.isTyping = false;
      refresh();
    },
    stepAmount: page.wheelStep ? stepAmount : undefined,
    toggleDollars() {
      change(() => {
        const { typed, price } = read();
        // It must always be possible to switch back from dollars.
        const isPriceless = !price.from && !state.isInDollars;
        if (isPriceless || isDollarCoin(state.pair.from.ticker)) return;
        state.isInDollars = !state.isInDollars;
        if (state.side === "send") writeSend(typed);
      });
    },
    useMax() {
      change(() => {
        const reading = read();
        const max = findMax(reading);
        if (!max || !reading.holding || reading.holding.feePending) return;
        writeSend(max);
        Object.assign(state, { isMax: true, isReduced: false, isTyping: false });
      });
    },
    turnAround() {
      const { from, to } = state.pair;
      if (page.pairs.canTurnAround(state.pair)) choosePair({ from: to, to: from });
    },
    chooseAsset(side) {
      if (held) return;
      page.pairs.choose(state.pair, side, (asset) =>
        choosePair(page.pairs.pick(state.pair, side, asset)),
      );
    },
    setRateType(rateType) {
      change(() => {
        // With the other type of rate, providers may accept more.
        Object.assign(state, { rateType, isReduced: false });
        saveRateType(page.chain, rateType);
      });
    },
    selectQuote: (provider) => change(() => (state.provider = provider)),
    typePayout: (typed) =>
      change(() => (state.payout = { ...state.payout, ...typed, error: "" }), true),
    openRefund: () => change(() => (state.refund.isOpen = true)),
    closeRefund: () => change(() => (state.refund = emptyFields().refund)),
    typeRefund: (address) =>
      change(() => (state.refund = { address, error: "", isOpen: true }), true),
    refuseCode(field, reason) {
      state[field].error = reason;
      onChange();
    },
    start: () => void press(),
  };

  page.wallet.onChange(() => {
    takeNews();
    // The user may be waiting for the price.
    if (isPriceDoubted(page, state.pair.from.ticker)) void loadPrices();
  });
  page.inner?.onChange(() => refresh());
  if (page.bridgeSigner?.kind === "walletconnect") void followPairing();

  return {
    getFigures,
    getResult: () => result,
    actions,
    opened() {
      result = null;
      page.wallet.refresh();
      change(() => quotes.renew());
      void loadPrices();
      void loadLimits();
      void restorePair();
    },
    reset() {
      empty();
      refresh();
    },
    fill({ from, to, amount, payoutAddress, chosen }) {
      choosePair({ from, to });
      change(() => {
        Object.assign(state, emptyFields(), { isInDollars: false, ...chosen });
        state.payout.address = payoutAddress;
        state.text = coinsOfText(amount);
      });
    },
  };
}

const emptyFields = () => ({
  side: "send" as const,
  text: "",
  isMax: false,
  isTyping: false,
  isReduced: false,
  provider: "",
  kept: "",
  payout: { address: "", memo: "", error: "" },
  refund: { address: "", error: "", isOpen: false },
  problem: "",
  progress: undefined,
});
