import { createReadNode } from "../deposits/read-node.js";
import { findDepositRevert } from "../deposits/receipt-wait.js";
import { findDeposit, noteFailedDeposit } from "./deposit-records.js";
import { loadOwnEndpoints } from "./own-endpoints.js";

/**
 * Returns why nothing was deposited, or "" while that isn't certain. A deposit may fail long after its run has
 * ended, so its receipt is looked up again.
 */
export async function findDepositFailure(uuid: string): Promise<string> {
  const { failure, depositTxHash } = findDeposit(uuid);
  if (failure || !depositTxHash) return failure;
  const endpoints = await loadOwnEndpoints();
  const node = createReadNode({ ownEndpoints: () => endpoints });
  const revert = await findDepositRevert(node, endpoints, depositTxHash);
  if (!revert) return "";
  noteFailedDeposit(uuid, revert.message);
  return revert.message;
}
