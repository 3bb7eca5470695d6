import { isNodeSilent, isWalletUnread, readProgramState } from "./program-state.js";

/** How far the program's last report may be behind the node. */
const MAX_BLOCKS_BEHIND = 5;

/** Whether the wallet shows everything that the chain has for it. False also if that isn't known. */
export async function hasReadChain(): Promise<boolean> {
  const { status, isScanning, missesUpgrade, daemonAddress, walletHeight } =
    await readProgramState();
  const isReading = isScanning || isNodeSilent() || isWalletUnread();
  if (status !== "running" || isReading || missesUpgrade) return false;
  const { ok, isSyncing, height } = await zano.daemonGetinfo({ daemonAddress });
  if (!ok || isSyncing || !height || !walletHeight) return false;
  return walletHeight >= height - MAX_BLOCKS_BEHIND;
}
