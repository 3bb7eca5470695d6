// What became of a deposit that the bridge doesn't know. It may fail or be replaced long after its run has ended, so
// the network is asked again each time.
import { findDepositRevert } from "../deposits/receipt-wait.js";
import { findNonce, isReplaced } from "../deposits/replacements.js";
import { findDeposit, findSender, noteDepositNonce, noteFailedDeposit } from "./deposit-records.js";
import { loadEndpoints } from "./own-endpoints.js";

export interface DepositFate {
  /** Why nothing was deposited, or "" while that isn't certain. */
  failure: string;
  /**
   * Whether another transaction took its place, which may be the same deposit with a higher fee. Missing while the
   * network can't tell.
   */
  isReplaced?: boolean;
}

export async function findDepositFate(uuid: string): Promise<DepositFate> {
  const { failure, depositTxHash: hash } = findDeposit(uuid);
  if (failure || !hash) return { failure };
  const manager = await loadEndpoints();
  const revert = await findDepositRevert(manager, hash);
  if (revert) {
    noteFailedDeposit(uuid, revert.message);
    return { failure: revert.message };
  }
  const { account, nonce } = findSender(uuid);
  if (nonce !== undefined) {
    return { failure: "", isReplaced: await isReplaced(manager, { account, hash, nonce }) };
  }
  const shown = await findNonce(manager, { account, hash });
  if (shown !== undefined) noteDepositNonce(uuid, shown);
  return { failure: "" };
}
