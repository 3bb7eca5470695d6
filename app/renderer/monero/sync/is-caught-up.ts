import type { MoneroState } from "../../../contract/records/monero.js";
import { TOLERANCE_BLOCKS } from "../constants.js";

/** Whether the wallet has read all blocks but the newest few. */
export function isCaughtUp({ walletHeight, daemonHeight }: MoneroState): boolean {
  return Boolean(walletHeight && daemonHeight && walletHeight >= daemonHeight - TOLERANCE_BLOCKS);
}

/** Whether the wallet has read every block. A node that lacks some of those that the wallet has read can't tell. */
export function hasReadAll({ walletHeight, daemonHeight, nodeUnreachable }: MoneroState): boolean {
  if (!walletHeight || !daemonHeight || nodeUnreachable) return false;
  return walletHeight >= daemonHeight && walletHeight <= daemonHeight + TOLERANCE_BLOCKS;
}
