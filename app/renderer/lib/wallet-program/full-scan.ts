// The note that a wallet owes a scan of the whole chain, which outlives a restart. Until that scan has
// ended, balances and history are only a part.
import type { PendingFullScan } from "../../../bridge/records/configuration.js";
import { createLogger } from "../logger.js";
import { readConfiguration, saveConfiguration } from "../page/configuration.js";

export interface FullScanOptions {
  chain: "zano" | "monero";
  isUnlocked: () => boolean;
  isOpenWallet: (walletFile: string) => boolean;
  /** How far behind its node a wallet may be and still count as caught up. */
  toleranceBlocks?: number;
}

export interface ChainHeights {
  walletHeight?: number | null;
  daemonHeight?: number | null;
}

const log = createLogger("wallet");

export function createPendingFullScan({
  chain,
  isUnlocked,
  isOpenWallet,
  toleranceBlocks = Infinity,
}: FullScanOptions) {
  /** Spares the reports of the program, several a second, a look into the configuration each. */
  let isNoneOwed = false;
  let isFinishing = false;

  /** `startHeight` is the first block that a restore reads. */
  async function markPendingFullScan(walletFile: string, startHeight = 0): Promise<void> {
    isNoneOwed = false;
    const from = startHeight > 0 && { startHeight };
    await write({ chain, walletFile, startedAt: Date.now(), ...from });
  }

  async function clearPendingFullScan(): Promise<void> {
    isNoneOwed = true;
    await write(null);
  }

  /** The main process may have noted by itself that a scan is owed. */
  function invalidatePendingScanCache(): void {
    isNoneOwed = false;
  }

  /**
   * For every report of a program that says it has caught up with the chain. Answers whether that has
   * ended an owed scan, and then everything is to be shown anew.
   */
  async function finishPendingFullScan(heights: ChainHeights): Promise<boolean> {
    const { walletHeight, daemonHeight } = heights;
    if (isFinishing || isNoneOwed || !walletHeight || !daemonHeight || !isUnlocked()) return false;
    if (walletHeight < daemonHeight - toleranceBlocks) return false;
    isFinishing = true;
    try {
      const scan = await readOwedScan();
      // A wallet that needs a rescan catches up too, and is as wrong as before.
      if (!scan?.startedAt) return false;
      await clearPendingFullScan();
      return true;
    } finally {
      isFinishing = false;
    }
  }

  /** Whether the open wallet shows wrong balances until the user has it read the chain again. */
  async function isRescanNeeded(): Promise<boolean> {
    return (await readOwedScan())?.startedAt === 0;
  }

  /** Of the open wallet. */
  async function readOwedScan(): Promise<PendingFullScan | null> {
    const config = await readConfiguration().catch(() => null);
    if (!config) return null;
    const scan = config.pendingFullScan;
    isNoneOwed = !scan?.walletFile;
    if (!scan?.walletFile || (scan.chain ?? "zano") !== chain) return null;
    return isOpenWallet(scan.walletFile) ? scan : null;
  }

  return {
    markPendingFullScan,
    clearPendingFullScan,
    invalidatePendingScanCache,
    finishPendingFullScan,
    isRescanNeeded,
  };
}

async function write(pendingFullScan: PendingFullScan | null): Promise<void> {
  try {
    await saveConfiguration({ pendingFullScan });
  } catch (error) {
    log.warn("the owed scan could not be noted:", (error as Error).message);
  }
}
