// A page with a Bitcoin wallet for the swap form, whose quotes come from the application's own requests to the
// simulated exchanges.
import { EventEmitter, once } from "node:events";
import { setTimeout as pause } from "node:timers/promises";
import { request } from "../../../../support/request.js";
import { exchanges } from "../../../../support/swap-exchanges.js";
import type {
  FirstQuotes,
  QuotesRequest,
} from "../../../../../app/contract/records/swap-requests.js";
import type { SwapQuote } from "../../../../../app/contract/records/swap.js";
import {
  ProviderError,
  registerBridge,
  type SwapProvider,
} from "../../../../../app/main/swap/provider.js";
import "../../../../../app/main/swap/providers/requests.js";
import { pages } from "../../../../../app/main/window/pages.js";
import { createCoinPairRules } from "../../../../../app/renderer/lib/swap-view/form/coin-pair-rules.js";
import type { SwapChoice } from "../../../../../app/renderer/lib/swap-view/swap-choice.js";
import type { InnerSwaps } from "../../../../../app/renderer/lib/swap-view/form/inner-swaps.js";
import type { PairRules } from "../../../../../app/renderer/lib/swap-view/form/pair-rules.js";
import { createSwapForm } from "../../../../../app/renderer/lib/swap-view/form/swap-form.js";
import type { SwapPage } from "../../../../../app/renderer/lib/swap-view/page.js";
import { BTC_ASSET } from "../../../../../app/renderer/lib/swap/swap-assets.js";
import type { DesktopWindow } from "../../../../../app/shell/index.js";

/** The providers whose answers wait for `letGo`. */
const held = new Set<string>();
const gates = new EventEmitter();
const passGate = async (name: string) => {
  if (held.has(name)) await once(gates, name);
};
export const hold = (name: string) => void held.add(name);
export function letGo(name: string): void {
  held.delete(name);
  gates.emit(name);
}
export const EXCHANGES = "/desktop/swap/quotes";
/** After this time, the form repeats a request that has failed. */
export const RETRY_MS = 15_000;
exchanges.behaviour.beforeAnswer = passGate;
/** The bridge's terms beside the amounts. */
export const bridgeTerms: Partial<SwapQuote> = { max: 2.5 };
registerBridge({
  id: "dazodadorozur",
  name: "DazodadOrozur",
  supportsPair: () => Promise.resolve(true),
  async quote({ amount, side }: { amount: number; side: string }) {
    await passGate("bridge");
    if (side === "receive") throw new ProviderError("not supported", 400);
    return {
      provider: "dazodadorozur",
      amountFrom: amount,
      amountTo: amount * 50_000,
      ...bridgeTerms,
    };
  },
} as unknown as SwapProvider);

const listeners = new Set<(first: FirstQuotes) => void>();
pages.init({
  isDestroyed: () => false,
  send: (_channel, first) => listeners.forEach((listener) => listener(first as FirstQuotes)),
} as DesktopWindow);

// A form that a test has left goes on waiting for the next attempt, which mustn't keep the process running.
const { setTimeout: startTimer } = globalThis;
const startWait = (run: (...given: unknown[]) => void, ms = 0, ...given: unknown[]) => {
  const timer = startTimer(run, ms, ...given);
  return ms === RETRY_MS ? timer.unref() : timer;
};
globalThis.setTimeout = startWait as typeof setTimeout;

/** The requests for quotes. */
export const asked: QuotesRequest[] = [];
/** How often the cost of a deposit was requested. */
export const gas = { asked: 0 };
/** The dollar prices by ticker. */
export const prices: Record<string, number> = {};
/** The tickers whose price is in doubt. */
export const doubted = new Set<string>();
Object.assign(globalThis, {
  zano: {
    swap2Quotes(given: QuotesRequest) {
      asked.push(given);
      return request("swap2:quotes", given);
    },
    swap2Providers: () => request("swap2:providers"),
    swap2BridgeAssets: async () => ({ ok: false, error: "away" }),
    onSwap2FirstQuotes(listener: (first: FirstQuotes) => void) {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
    priceTickers: async () => ({}),
    async bridgeGasEstimate() {
      gas.asked++;
      return { costWei: "5000000000000000" };
    },
  },
});

interface OwnParts {
  pairs?: PairRules;
  inner?: InnerSwaps;
}

export function openForm({ pairs, inner }: OwnParts = {}) {
  const wallet = { file: "a", address: "bc1-own", maxAtomic: 300_000_000n };
  const news = new EventEmitter();
  /** Whether the user is looking at the form. */
  const view = { isWatched: false };
  /** Whether the user's pointer is on the start button. */
  const pointer = { isOnStart: false };
  const started: SwapChoice[] = [];
  /** Replaced by tests that decide how creating the order ends. */
  const order = { make: async () => {} };
  const page = {
    chain: "bitcoin",
    pairs: pairs ?? createCoinPairRules("bitcoin", [BTC_ASSET]),
    inner,
    wallet: {
      getFile: () => wallet.file,
      isUnlocked: () => wallet.file !== "",
      getAddress: () => wallet.address,
      loadAddress: async () => "",
      getHolding: () => ({
        ticker: "BTC",
        decimals: 8,
        maxAtomic: wallet.maxAtomic,
        feeReserved: true,
        balanceText: "3 BTC",
      }),
      getPriceUsd: (ticker: string) => prices[ticker] ?? null,
      isPriceDoubted: (ticker: string) => doubted.has(ticker),
      onChange: (listener: () => void) => news.on("change", listener),
      refresh: () => {},
    },
  } as unknown as SwapPage;

  const form = createSwapForm({
    page,
    start(choice) {
      started.push(choice);
      return order.make();
    },
    onChange: () => news.emit("paint"),
    isWatched: () => view.isWatched,
    isAboutToStart: () => pointer.isOnStart,
  });
  return {
    ...form,
    wallet,
    order,
    view,
    pointer,
    started,
    walletChanged: () => news.emit("change"),
    /** Passes on the figures whenever the form is drawn. Returns a function that ends this. */
    watch(listener: (figures: ReturnType<typeof form.getFigures>) => void) {
      const tell = () => listener(form.getFigures());
      news.on("paint", tell);
      return () => void news.off("paint", tell);
    },
    /** Waits until the form has the wanted figures. */
    async until(isWanted: (figures: ReturnType<typeof form.getFigures>) => boolean) {
      while (!isWanted(form.getFigures())) await Promise.race([once(news, "paint"), pause(50)]);
      return form.getFigures();
    },
  };
}
