// Knows which wallets still have to scan the whole chain. The main process records that, so it
// survives a restart. Until the scan has ended, balances and history are incomplete.
import type { Chain } from "../../../contract/networks.js";
import type { PendingFullScan } from "../../../contract/records/configuration.js";
import { createLogger } from "../logger.js";
import { readConfiguration, saveConfiguration } from "../page/configuration.js";
import type { Session } from "../session/session.js";

export interface FullScanOptions {
  chain: Chain;
  session: Pick<Session, "isUnlocked" | "onSessionChange">;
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
  session: { isUnlocked, onSessionChange },
  isOpenWallet,
  toleranceBlocks = Infinity,
}: FullScanOptions) {
  /** Saves reading the configuration for every report of the program, of which there are several a second. */
  let isNoneDue = false;
  let isFinishing = false;
  onSessionChange(invalidatePendingScanCache);

  /** Called when the open wallet may have a pending scan from now on. */
  function invalidatePendingScanCache(): void {
    isNoneDue = false;
  }

  /**
   * Called whenever the program reports that it has caught up with the chain. Returns whether that
   * ended a pending scan, in which case the page has to reload everything.
   */
  async function finishPendingFullScan(heights: ChainHeights): Promise<boolean> {
    const { walletHeight, daemonHeight } = heights;
    if (isFinishing || isNoneDue || !walletHeight || !daemonHeight || !isUnlocked()) return false;
    if (walletHeight < daemonHeight - toleranceBlocks) return false;
    isFinishing = true;
    try {
      const [identity, scan] = await readPendingScan();
      // A wallet that needs a rescan catches up too, but stays as wrong as before.
      if (!identity || !scan?.startedAt) return false;
      isNoneDue = true;
      await saveConfiguration({ pendingFullScan: { [identity]: null } }).catch((error: Error) =>
        log.warn("the end of a scan could not be noted:", error.message),
      );
      return true;
    } finally {
      isFinishing = false;
    }
  }

  /** Returns the rescan of the open wallet that only the user can start, or null. */
  async function findDueRescan(): Promise<PendingFullScan | null> {
    const [, scan] = await readPendingScan();
    return scan?.startedAt === 0 ? scan : null;
  }

  /** Returns the open wallet's pending scan, preceded by the wallet's identity. */
  async function readPendingScan() {
    const config = await readConfiguration().catch(() => null);
    if (!config) return [];
    const pending = Object.entries(config.pendingFullScan).find(
      ([, scan]) => scan?.chain === chain && isOpenWallet(scan.walletFile),
    );
    isNoneDue = !pending;
    return pending ?? [];
  }

  return { invalidatePendingScanCache, finishPendingFullScan, findDueRescan };
}
