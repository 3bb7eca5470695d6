// A deposit to the stablecoin's bridge: what a page asks for, how the deposit gets on, and what came of it.
import type { FeeReasonView } from "./ethereum.js";

export interface BridgeDepositTarget {
  /** "USDT" or "USDC". */
  token: string;
  /** Decimal text. */
  amount: string;
  /** Is paid by the bridge. */
  zanoAddress: string;
}

export interface BridgeDepositRequest extends BridgeDepositTarget {
  /** The least that the user was promised for it, in decimal text. */
  payoutAmount: string;
  /** Chosen by the page, which knows the steps of its run by it from the first one on. */
  runId?: string;
  /** "ZANO" to be paid in ZANO; anything else is paid in qUSD. */
  destinationAsset?: string;
}

/** For the wallet that is open in the application. */
export interface OwnBridgeDepositRequest extends BridgeDepositRequest {
  /** Of the fee that the user was shown. */
  feeQuoteId: string;
  /** True only after the user agreed to an unusual fee. */
  feeAcknowledged?: boolean;
}

/** Of a transaction that the wallet broadcast itself, and that no endpoint has confirmed to have. */
export interface UnconfirmedBroadcast {
  broadcastUnconfirmed?: true;
  /** Until when the wallet keeps sending it, in epoch milliseconds. */
  resendUntil?: number;
  /** Why a node refused it. */
  refusal?: string;
}

export type BridgeDepositStep =
  | { step: "chain" | "prepare" | "preflight" | "error"; label: string }
  /** Approvals are counted from 0. */
  | { step: "approve"; index: number; total: number; label: string }
  | { step: "approveCost"; index: number; gas: number; costEth?: number }
  | ({
      step: "approveSent";
      index: number;
      total: number;
      hash: string;
      label: string;
    } & UnconfirmedBroadcast)
  /** The uuid finds the deposit again, even when the answer of the wallet that signs it gets lost. */
  | { step: "deposit"; uuid: string; label: string }
  | { step: "depositCost"; gas: number; costEth?: number }
  | ({ step: "depositSent"; hash: string; uuid: string; label: string } & UnconfirmedBroadcast);

export type BridgeStepEvent = BridgeDepositStep & { runId: string };

export interface BridgeRefusal {
  ok: false;
  /** For the user. */
  error: string;
  code?: string;
}

/**
 * With a `uuid` the deposit was handed to the wallet that signs it. Unless the code says that nothing was deposited
 * (TX_NOT_SENT, TX_REVERTED, TX_REPLACED), it may still be paid, so its order stays. Without one, nothing went out,
 * whatever a step said before.
 */
export interface BridgeDepositFailure extends BridgeRefusal {
  uuid?: string;
  /** Missing when the wallet's answer got lost. */
  depositTxHash?: string;
}

export type BridgeDepositAnswer =
  | {
      ok: true;
      data: {
        /** The bridge's payout is found by it. */
        uuid: string;
        depositTxHash: string;
        /** The one that signed, in lower case. */
        account: string;
        runId: string;
      };
    }
  | BridgeDepositFailure;

/** The most that a deposit's transactions can cost. Amounts are wei in decimal text. */
export interface BridgeFeeView {
  feeQuoteId: string;
  token: string;
  /** How many are signed at most. */
  transactions: number;
  maxFeePerGas: string;
  maxPriorityFeePerGas: string;
  /** Of one approval. */
  approveMaxCostWei: string;
  depositMaxCostWei: string;
  /** Of all of them: the figure to show. */
  maxCostWei: string;
  /** At the fee that a block charges now. */
  expectedCostWei: string;
  feeReasons: FeeReasonView[];
  /** How long the figure stands. */
  validForMs: number;
}

/** What a deposit's transactions can cost, in decimal text. The cost is "0" while the fee isn't known. */
export interface BridgeGasEstimate {
  ok: true;
  costWei: string;
  gasLimit: string;
}
