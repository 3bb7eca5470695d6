import type { BridgeDepositStep } from "../../../bridge/records/bridge-deposit.js";
import type { PreparedDeposit } from "./prepare-deposit.js";
import type { ReadNode } from "./read-node.js";
import type { WaitForReceipt } from "./receipt-wait.js";
import type { BridgeSigner } from "./signer.js";

export interface DepositRun {
  prepared: PreparedDeposit;
  node: Pick<ReadNode, "ethCall" | "estimateGas" | "feePerGasWei">;
  signer: Pick<BridgeSigner, "sendTransaction" | "isRefusal" | "givenUp">;
  waitForReceipt: WaitForReceipt;
  /** Puts the uuid on disk. Nothing is signed unless that went well. */
  persistUuid: (uuid: string) => Promise<void>;
  onStep?: (step: BridgeDepositStep) => void;
  /** Whether the user has cancelled. What the signer already has goes on. */
  shouldAbort?: () => boolean;
}

export interface DepositSent {
  uuid: string;
  depositTxHash: string;
}

/**
 * Checks the contracts, has the token approved and the deposit sent. A `DepositError` with a `uuid` means that the
 * deposit was handed to the signer.
 */
export async function executeDeposit(run: DepositRun): Promise<DepositSent> {
  throw new Error(`The deposit ${run.prepared.uuid} can't be made yet`);
}
