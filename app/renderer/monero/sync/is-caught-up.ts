import type { MoneroState } from "../../../contract/records/monero.js";
import { TOLERANCE_BLOCKS } from "../constants.js";

/** Whether the wallet has read all blocks but the newest few. */
export function isCaughtUp({ walletHeight, daemonHeight }: MoneroState): boolean {
  return Boolean(walletHeight && daemonHeight && walletHeight >= daemonHeight - TOLERANCE_BLOCKS);
}

/** Whether the wallet has read every block. A node that lacks blocks itself, or has others, can't tell. */
export function hasReadAll(program: MoneroState): boolean {
  const { walletHeight, daemonHeight, nodeUnreachable, isNodeSyncing, chainProblem } = program;
  if (nodeUnreachable || isNodeSyncing || chainProblem) return false;
  if (!walletHeight || !daemonHeight) return false;
  return walletHeight >= daemonHeight && walletHeight <= daemonHeight + TOLERANCE_BLOCKS;
}
