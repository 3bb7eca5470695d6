// What a page provides for its Swap view: the assets that its wallet holds, their prices, and how it pays.
import type { FunctionComponent } from "preact";
import type { Chain } from "../../../contract/networks.js";
import type {
  BridgeDepositAnswer,
  BridgeDepositRequest,
  BridgeDepositTarget,
  BridgeStepEvent,
} from "../../../contract/records/bridge-deposit.js";
import type { SwapPair } from "../../../contract/records/swap.js";
import type { SwapsKey } from "../swap/kept-swaps.js";
import type { DepositInstructions } from "../swap/order/deposit.js";
import type { SwapOrder } from "../swap/order/order.js";
import type { PayingWallet } from "../swap/order/payability.js";
import type { ConfirmedPayout } from "../swap/payout-lines.js";
import type { SwapSpendable } from "../swap/spendable.js";
import type { SwapAsset } from "../swap/swap-assets.js";
import type { SwapFormFigures } from "./form/figures.js";
import type { InnerSwaps } from "./form/inner-swaps.js";
import type { AssetPair, PairRules } from "./form/pair-rules.js";

export interface SwapPage {
  chain: Chain;
  /** Where the page's orders are saved. */
  storageKey: SwapsKey;
  /** Whether the page stops polling orders while it is locked. */
  restsWhileLocked?: boolean;
  pairs: PairRules;
  wallet: SwapWallet;
  payer: DepositPayer;
  /** Swaps within the wallet's own network. */
  inner?: InnerSwaps;
  /** Signs deposits to the stablecoin's bridge on Ethereum; missing if the page can't. */
  bridgeSigner?: BridgeSigner;
}

/** Prepares and signs a bridge deposit, with the open Ethereum wallet or one that is paired through WalletConnect. */
export interface BridgeSigner {
  /** As it is sent with requests for quotes. */
  kind: "native" | "walletconnect";
  /**
   * Asks the user to confirm the fee, to pair a wallet or for the password. Returns null if the user backs out,
   * and throws the reason if the deposit can't be made.
   */
  prepare: (
    target: BridgeDepositTarget,
    payout: ConfirmedPayout,
  ) => Promise<PreparedDeposit | null>;
  /** Ends a run that is still signing. Without an id, ends whichever run is active. */
  cancel: (runId?: string) => Promise<void>;
  onStep: (listener: (event: BridgeStepEvent) => void) => () => void;
  /** Shown below the form. Draws nothing unless the form would start a deposit that needs this signer. */
  Bar?: FunctionComponent<{ figures: SwapFormFigures }>;
}

export interface PreparedDeposit {
  /** The account that signs, if it isn't the open wallet's. */
  account?: string;
  /** The one request that makes the deposit. */
  ask: (request: BridgeDepositRequest) => Promise<BridgeDepositAnswer>;
}

/** What a swap needs of the wallet that is open on the page. */
export interface SwapWallet {
  /** The path of the wallet's file; "" while none is open. */
  getFile: () => string;
  isUnlocked: () => boolean;
  /** The wallet's receiving address; "" until it is known. */
  getAddress: () => string;
  /** Requests the address. Returns "" if that fails. */
  loadAddress: () => Promise<string>;
  /** Null for an asset that the wallet doesn't hold, and while its balance isn't known. `to` is what it is swapped for. */
  getHolding: (
    pair: Pick<SwapPair, "coinFrom" | "networkFrom">,
    to?: SwapAsset,
  ) => SwapHolding | null;
  /** The page's own price in dollars; null if it has none. */
  getPriceUsd: (ticker: string) => number | null;
  /** Whether the page has a price, but can't convert dollars into coins with it until another answer agrees. */
  isPriceDoubted: (ticker: string) => boolean;
  /** The listener is called whenever one of the above may have changed. */
  onChange: (listener: () => void) => void;
  /** What the user should know about the assets that stay in the wallet after a swap, or "". `send` is in coins. */
  describeRest?: (pair: AssetPair, send: string) => string;
  /** What the user should know before an asset arrives in this wallet, or "". */
  describeArrival?: (asset: SwapAsset) => string;
  /** Updates the figures that are only needed for a swap: fees and prices. */
  refresh: () => void;
}

export interface SwapHolding extends SwapSpendable {
  /** Such as "0.4218 BTC". */
  balanceText: string;
  /** The fee isn't known yet, so the most that can be sent isn't either. */
  feePending?: boolean;
  /** Set if the wallet can't pay for any swap: why, and the swap that brings what it lacks. */
  missingFee?: { note: string; swap: AssetPair };
}

/** "failed" if the deposit will never arrive, and "unconfirmed" if the network may not have it. */
export type DepositTrouble = "failed" | "unconfirmed";

/** Pays the deposit of an order from the open wallet. */
export interface DepositPayer<Prepared = unknown> {
  /** What the open wallet can pay with now. */
  getWallet: () => PayingWallet;
  /**
   * Plans the payment and asks the user everything about it, the password last. Null if the user backs out;
   * rejects with the reason if the payment can't be made.
   */
  prepare: (
    deposit: DepositInstructions,
    order: SwapOrder,
    getPriceUsd: SwapWallet["getPriceUsd"],
  ) => Promise<Prepared | null>;
  /** Whether the wallet's engine plans a payment in `prepare`, and may refuse it there. */
  plansPayments?: boolean;
  /**
   * Returns the transaction's id. Rejects only if nothing was sent, or with an error that is marked as an
   * unknown outcome. This is a method so that a payer with any `Prepared` is assignable to one with an unknown
   * `Prepared`.
   */
  send(this: void, prepared: Prepared): Promise<string>;
  /** Words the wallet's refusal for the user. */
  describeFailure?: (error: unknown) => { text: string; canRetry: boolean };
  /** Null while the wallet doesn't know the transaction. */
  getConfirmations: (txId: string) => Promise<number | null>;
  /** What the wallet's history says against a deposit that was sent. */
  findTrouble?: (txId: string) => DepositTrouble | undefined;
  /**
   * Whether a block holds another transaction in its place, which the same wallet on another device may have sent.
   * Undefined while the wallet doesn't know the transaction.
   */
  isReplaced?: (txId: string) => boolean | undefined;
  getExplorerUrl: (txId: string) => string;
  /** Called after a payment that was sent, or may have been, and after a swap has ended. */
  refreshWallet: () => void;
}
