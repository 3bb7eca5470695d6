// How a deposit to the stablecoin's bridge gets on, as its page hears of it.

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

/** What a deposit's transactions can cost, in decimal text. The cost is "0" while the fee isn't known. */
export interface BridgeGasEstimate {
  ok: true;
  costWei: string;
  gasLimit: string;
}
