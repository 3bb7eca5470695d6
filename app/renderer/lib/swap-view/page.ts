// What a page tells its Swap view: which assets its wallet holds, what they come to, and how it pays.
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
import type { SwapSpendable } from "../swap/spendable.js";
import type { SwapFormFigures } from "./form/figures.js";
import type { InnerSwaps } from "./form/inner-swaps.js";
import type { PairRules } from "./form/pair-rules.js";

export interface SwapPage {
  chain: Chain;
  /** Where its orders are kept. */
  storageKey: SwapsKey;
  /** Behind its lock screen nobody is asked how an order stands. */
  restsWhileLocked?: boolean;
  pairs: PairRules;
  wallet: SwapWallet;
  payer: DepositPayer;
  /** The mouse wheel changes the amount to send by so many coins. */
  wheelStep?: number;
  /** Swaps within the wallet's own network. */
  inner?: InnerSwaps;
  /** Signs deposits to the stablecoin's bridge on Ethereum; none where the page can't. */
  bridgeSigner?: BridgeSigner;
}

/** Asks and signs for a bridge deposit: the open Ethereum wallet, or one that is paired through WalletConnect. */
export interface BridgeSigner {
  /** As the providers are told. */
  kind: "native" | "walletconnect";
  /**
   * Asks for the fee, the pairing or the password. `receives` is the payout as the user reads it. Returns null when the
   * user backs out, and throws the reason why the deposit can't be made.
   */
  prepare: (target: BridgeDepositTarget, receives: string) => Promise<PreparedDeposit | null>;
  /** Ends a run that still signs. Without an id whichever is under way. */
  cancel: (runId?: string) => Promise<void>;
  onStep: (listener: (event: BridgeStepEvent) => void) => () => void;
  /** Below the form. Draws nothing unless the form would start a deposit that this signer is asked for. */
  Bar?: FunctionComponent<{ figures: SwapFormFigures }>;
}

export interface PreparedDeposit {
  /** The account that signs, where it isn't the open wallet's. */
  account?: string;
  /** The one request that makes the deposit. */
  ask: (request: BridgeDepositRequest) => Promise<BridgeDepositAnswer>;
}

/** The wallet that is open on the page, as far as a swap needs it. */
export interface SwapWallet {
  /** The path of its file, "" while none is open. */
  getFile: () => string;
  isUnlocked: () => boolean;
  /** Where it receives, "" until it is known. */
  getAddress: () => string;
  /** Asks for the address, and answers "" when it can't be had. */
  loadAddress: () => Promise<string>;
  /** Null for an asset that it doesn't hold, and while its balance isn't known. */
  getHolding: (pair: Pick<SwapPair, "coinFrom" | "networkFrom">) => SwapHolding | null;
  /** The page's own price in dollars; null where it has none. */
  getPriceUsd: (ticker: string) => number | null;
  /** The page has a price, but can't turn dollars into coins with it until another answer agrees. */
  isPriceDoubted: (ticker: string) => boolean;
  /** Called whenever one of the above may have changed. */
  onChange: (listener: () => void) => void;
  /** For the figures that are read only when someone swaps: fees, prices. */
  refresh: () => void;
}

export interface SwapHolding extends SwapSpendable {
  /** As "0.4218 BTC". */
  balanceText: string;
  /** The fee isn't known yet, and so neither is the most that can be sent. */
  feePending?: boolean;
}

/** Pays the deposit of an order from the open wallet. */
export interface DepositPayer<Prepared = unknown> {
  /** What the open wallet can pay with now. */
  getWallet: () => PayingWallet;
  /**
   * The payment's plan and all questions about it, the password last. Null when the user backs out; fails with why
   * it can't be made.
   */
  prepare: (deposit: DepositInstructions, order: SwapOrder) => Promise<Prepared | null>;
  /** The wallet's engine plans a payment in `prepare`, and may refuse it there. */
  plansPayments?: boolean;
  /**
   * Answers the transaction's id. Fails only when nothing was sent, or with the mark of an unknown outcome. A method,
   * so that a payer of any `Prepared` is one for whoever only hands it on.
   */
  send(this: void, prepared: Prepared): Promise<string>;
  /** What the wallet said when it refused, for the user. */
  describeFailure?: (error: unknown) => { text: string; canRetry: boolean };
  /** Null while the wallet doesn't know the transaction. */
  getConfirmations: (txId: string) => Promise<number | null>;
  /** Whether the network has turned the transaction down for good. */
  hasFailed?: (txId: string) => boolean;
  getExplorerUrl: (txId: string) => string;
  /** After a payment that went out, or may have, and after a swap's end. */
  refreshWallet: () => void;
}
