// A deposit to the stablecoin's bridge: what a page requests, how the deposit progresses, and how it ended.
import type { FeeReasonView } from "./ethereum.js";

export interface BridgeDepositTarget {
  /** "USDT" or "USDC". */
  token: string;
  /** Decimal text. */
  amount: string;
  /** The address that the bridge pays to. */
  zanoAddress: string;
}

export interface BridgeDepositRequest extends BridgeDepositTarget {
  /** The least that the user was promised for it, in decimal text. */
  payoutAmount: string;
  /** Chosen by the page, so that it can recognise the steps of its run from the first one on. */
  runId?: string;
  /** "ZANO" to be paid in ZANO; anything else is paid in qUSD. */
  destinationAsset?: string;
}

/** A deposit that the wallet open in the application signs. */
export interface OwnBridgeDepositRequest extends BridgeDepositRequest {
  /** Identifies the fee that the user was shown. */
  feeQuoteId: string;
  /** True only after the user agreed to an unusual fee. */
  feeAcknowledged?: boolean;
}

/** Describes a transaction that the wallet broadcast itself, and that no endpoint is known to have. */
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
  /** The deposit can be found by the uuid, even when the reply of the signing wallet is lost. */
  | { step: "deposit"; uuid: string; label: string }
  | { step: "depositCost"; gas: number; costEth?: number }
  | ({ step: "depositSent"; hash: string; uuid: string; label: string } & UnconfirmedBroadcast);

export type BridgeStepEvent = BridgeDepositStep & { runId: string };

export interface BridgeRefusal {
  ok: false;
  /** The message for the user. */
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
  /** Missing when the wallet's reply was lost. */
  depositTxHash?: string;
}

export type BridgeDepositAnswer =
  | {
      ok: true;
      data: {
        /** Identifies the bridge's payout. */
        uuid: string;
        depositTxHash: string;
        /** The account that signed, in lower case. */
        account: string;
        runId: string;
      };
    }
  | BridgeDepositFailure;

/** The most that a deposit's transactions can cost. Amounts are wei in decimal text. */
export interface BridgeFeeView {
  feeQuoteId: string;
  token: string;
  /** The most that have to be signed. */
  transactions: number;
  maxFeePerGas: string;
  maxPriorityFeePerGas: string;
  /** The cost of one approval. */
  approveMaxCostWei: string;
  depositMaxCostWei: string;
  /** The cost of all transactions together. */
  maxCostWei: string;
  /** What they will probably cost. */
  expectedCostWei: string;
  feeReasons: FeeReasonView[];
  validForMs: number;
}

/** What a deposit's transactions usually cost, in decimal text. The cost is "0" while the fee isn't known. */
export interface BridgeGasEstimate {
  ok: true;
  costWei: string;
  gasLimit: string;
}
