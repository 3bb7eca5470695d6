// Notices that a wallet and its node have different blocks, so that the wallet can't read on. Either the node is behind or
// on a false chain, or an earlier node was, and the wallet has read its blocks. The wallet program takes back at most a
// hundred of those by itself. One node can't prove which it is, so the user is asked to try others before a rescan.
import type { JsonRpcReply } from "../../../contract/records/wallet-program.js";
import { SYNC_BEHIND_THRESHOLD } from "../../wallet-program/sync-phase.js";
import { currentWallet } from "../current-wallet.js";
import { walletRpcCall } from "../rpc/calls.js";
import { setMoneroState } from "../state.js";
import { countNodeBlocks } from "./node-height.js";

/** A chosen node is only used from the next unlock on. */
const WAY_OUT =
  "Choose another node in Settings, then lock and unlock the wallet. If other nodes say the same, choose Rescan wallet in Settings.";
const OTHER_CHAIN = "The Monero node is on a different chain than this wallet.";
/** Version 0.18.0 reads nothing then, and reports success. */
const TOO_MANY_TO_TAKE_BACK = /reorg exceeds/i;

/** `refresh` makes the wallet program read new blocks. Throws if it can't, because the node has others than the wallet. */
export async function readNewBlocks(refresh: () => Promise<JsonRpcReply>): Promise<JsonRpcReply> {
  const isSameWallet = currentWallet();
  const reply = await refresh().catch((error: Error) => {
    if (isSameWallet() && TOO_MANY_TO_TAKE_BACK.test(error.message)) refuseNode(OTHER_CHAIN);
    throw error;
  });
  const { blocks_fetched: fetched } = reply.result as { blocks_fetched?: number };
  if (fetched === 0) await compareHeights(isSameWallet);
  if (isSameWallet()) setMoneroState({ chainProblem: null });
  return reply;
}

async function compareHeights(isSameWallet: () => boolean): Promise<void> {
  const reply = await walletRpcCall({ method: "get_height", params: {} }).catch(() => null);
  const { height: walletHeight } = (reply?.result ?? {}) as { height?: number };
  const nodeHeight = await countNodeBlocks();
  if (!walletHeight || !nodeHeight || !isSameWallet()) return;
  if (walletHeight < nodeHeight - SYNC_BEHIND_THRESHOLD) refuseNode(OTHER_CHAIN);
  refuseShorterChain(nodeHeight, walletHeight);
}

/** Throws if the node lacks blocks that the wallet has read. */
export function refuseShorterChain(nodeHeight: number, walletHeight: number): void {
  if (walletHeight <= nodeHeight + SYNC_BEHIND_THRESHOLD) return;
  refuseNode(
    `The Monero node has only ${nodeHeight} blocks, and this wallet has read ${walletHeight}. The node is behind, or on a different chain.`,
  );
}

function refuseNode(difference: string): never {
  const chainProblem = `${difference} ${WAY_OUT}`;
  setMoneroState({ chainProblem, isScanning: false, scanPct: null });
  throw new Error(chainProblem);
}
