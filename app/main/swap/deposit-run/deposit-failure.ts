import { findDepositRevert } from "../deposits/receipt-wait.js";
import { findDeposit, noteFailedDeposit } from "./deposit-records.js";
import { loadEndpoints } from "./own-endpoints.js";

/**
 * Returns why nothing was deposited, or "" while that isn't certain. A deposit may fail long after its run has
 * ended, so its receipt is looked up again.
 */
export async function findDepositFailure(uuid: string): Promise<string> {
  const { failure, depositTxHash } = findDeposit(uuid);
  if (failure || !depositTxHash) return failure;
  const revert = await findDepositRevert(await loadEndpoints(), depositTxHash);
  if (!revert) return "";
  noteFailedDeposit(uuid, revert.message);
  return revert.message;
}
