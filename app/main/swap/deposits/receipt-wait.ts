import type { OwnEndpoints, ReadNode } from "./read-node.js";
import type { GivenUpFate } from "./signer.js";

export interface ReceiptWaitOptions {
  timeoutMs?: number;
  intervalMs?: number;
  shouldAbort?: () => boolean;
  givenUp?: (hash: string) => GivenUpFate | null;
  what?: "approval" | "deposit" | "transaction";
}

/** Answers once the transaction was mined and went well; every failure is a `DepositError`. */
export type WaitForReceipt = (hash: string, options?: ReceiptWaitOptions) => Promise<void>;

export function createReceiptWait(
  node: Pick<ReadNode, "ethRpc">,
  ownEndpoints: () => OwnEndpoints,
): WaitForReceipt {
  throw new Error(`Nothing waits yet ${typeof node} ${typeof ownEndpoints}`);
}
