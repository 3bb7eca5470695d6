// What the user chose and typed in the swap form, and how that changes. Each function returns a new state.
import type { SwapQuote, SwapRateType, SwapSide } from "../../../../contract/records/swap.js";
import { isSameAsset } from "../../swap/asset-catalogue.js";
import type { ResultFigures } from "../order/figures.js";
import { coinsOfText, dollarsOfCoins } from "./amount-text.js";
import type { InnerProgress } from "./inner-swaps.js";
import type { AssetPair } from "./pair-rules.js";
import { isDollarCoin } from "./start-check.js";

export interface FormState {
  pair: AssetPair;
  /** The field in which the user typed, and its text. The other field shows the result of the quote. */
  side: SwapSide;
  text: string;
  /** Whether the amount to send is typed and shown in dollars. */
  isInDollars: boolean;
  /** Whether "MAX" filled in the amount. */
  isMax: boolean;
  /** Whether the user is still in the field, where nothing else may write then. */
  isTyping: boolean;
  rateType: SwapRateType;
  /** Whether a larger amount was replaced by the most that any provider accepts. */
  isReduced: boolean;
  /** The provider that the user chose; "" leaves the choice to the form. */
  provider: string;
  /** The provider that the form itself selected; "" lets it select the best one again. */
  kept: string;
  payout: {
    address: string;
    memo: string;
    /** Whether the user has said that this address needs no memo. */
    isMemoWaived?: boolean;
    error: string;
  };
  refund: { address: string; error: string; isOpen: boolean };
  /** Why the last attempt to start has failed, or "". */
  problem: string;
  /** The progress of a swap within the wallet's own network, and its result until the form is emptied. */
  progress?: InnerProgress;
  result?: ResultFigures;
}

export interface FilledSwap extends AssetPair {
  /** To be sent, in coins. */
  amount: string;
  payoutAddress: string;
  payoutMemo?: string;
  refundAddress?: string;
  /** The provider whose offer was chosen before. */
  chosen?: Pick<SwapQuote, "provider" | "rateType">;
}

/** What depends on the page when the pair changes. */
interface PairChange {
  /** The amount in the form, in coins. */
  typed: string;
  /** The dollar price of the new asset to send. */
  priceUsd: number | null;
  /** Whether the new pair is swapped within the wallet's own network, where only the amount to send can be typed. */
  isInner: boolean;
}

const EMPTY_FIELDS: Omit<FormState, "pair" | "rateType" | "isInDollars"> = {
  side: "send",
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
  result: undefined,
};

export function createFormState(pair: AssetPair, rateType: SwapRateType): FormState {
  return { pair, rateType, isInDollars: false, ...EMPTY_FIELDS };
}

/** Keeps only the pair and its settings. */
export function emptyForm(state: FormState): FormState {
  return { ...state, ...EMPTY_FIELDS };
}

/** Replaces everything but the type of rate, unless the swap names one. */
export function fillForm(state: FormState, swap: FilledSwap): FormState {
  const { from, to, amount, payoutAddress, payoutMemo = "", refundAddress = "", chosen } = swap;
  return {
    ...createFormState({ from, to }, chosen?.rateType ?? state.rateType),
    text: coinsOfText(amount),
    provider: chosen?.provider ?? "",
    payout: { address: payoutAddress, memo: payoutMemo, error: "" },
    refund: { address: refundAddress, error: "", isOpen: refundAddress !== "" },
  };
}

/** Writes an amount of coins into the field for the amount to send. */
export function writeSend(state: FormState, coins: string, priceUsd: number | null): FormState {
  const isInDollars = state.isInDollars && Boolean(priceUsd);
  const text = isInDollars ? dollarsOfCoins(coins, priceUsd!) : coins;
  return { ...state, side: "send", text, isInDollars };
}

export function changePair(
  state: FormState,
  next: AssetPair,
  { typed, priceUsd, isInner }: PairChange,
): FormState {
  const { pair, payout } = state;
  const keepsFrom = isSameAsset(next.from, pair.from);
  const keepsTo = isSameAsset(next.to, pair.to);
  const changed: FormState = {
    ...state,
    pair: next,
    provider: "",
    isMax: false,
    isReduced: false,
    isInDollars: state.isInDollars && !isDollarCoin(next.from.ticker),
    // A memo belongs to an account on one network, and so does the address for refunds.
    payout: keepsTo ? payout : { ...EMPTY_FIELDS.payout, address: payout.address },
    refund: keepsFrom ? state.refund : EMPTY_FIELDS.refund,
  };

  // An amount stays with its asset. If that asset is replaced, the typed amount counts in the new one.
  const isTurned = isSamePair(next, { from: pair.to, to: pair.from });
  const isToReceive = (state.side === "receive") !== isTurned;
  const isKept = isTurned || keepsFrom || keepsTo;
  if (!isKept || (isToReceive && isInner)) return { ...changed, side: "send", text: "" };
  if (!isTurned) return changed;
  return isToReceive
    ? { ...changed, side: "receive", text: typed }
    : writeSend(changed, typed, priceUsd);
}

export function isSamePair(one: AssetPair, other: AssetPair): boolean {
  return isSameAsset(one.from, other.from) && isSameAsset(one.to, other.to);
}

export function toggleDollars(state: FormState, typed: string, priceUsd: number | null): FormState {
  // It must always be possible to switch back from dollars.
  const isPriceless = !priceUsd && !state.isInDollars;
  if (isPriceless || isDollarCoin(state.pair.from.ticker)) return state;
  const toggled = { ...state, isInDollars: !state.isInDollars };
  return state.side === "send" ? writeSend(toggled, typed, priceUsd) : toggled;
}

/** Without a price to convert them, dollars mustn't be read as coins. */
export function dropDollars(state: FormState): FormState {
  if (!state.isInDollars) return state;
  return { ...state, isInDollars: false, text: state.side === "send" ? "" : state.text };
}
