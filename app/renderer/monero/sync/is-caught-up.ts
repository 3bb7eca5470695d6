import type { MoneroState } from "../../../contract/records/monero.js";
import { TOLERANCE_BLOCKS } from "../constants.js";

/** The wallet has read all blocks, or all but the newest. */
export function isCaughtUp({ walletHeight, daemonHeight }: MoneroState): boolean {
  return Boolean(walletHeight && daemonHeight && walletHeight >= daemonHeight - TOLERANCE_BLOCKS);
}
