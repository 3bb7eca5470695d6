import type { MoneroState } from "../../../contract/records/monero.js";
import { TOLERANCE_BLOCKS } from "../constants.js";

/** Whether the wallet has read all blocks but the newest few. */
export function isCaughtUp({ walletHeight, daemonHeight }: MoneroState): boolean {
  return Boolean(walletHeight && daemonHeight && walletHeight >= daemonHeight - TOLERANCE_BLOCKS);
}

/** Whether the wallet has read every block that the node has. */
export function hasReadAll({ walletHeight, daemonHeight, nodeUnreachable }: MoneroState): boolean {
  return Boolean(walletHeight && daemonHeight && walletHeight >= daemonHeight) && !nodeUnreachable;
}
