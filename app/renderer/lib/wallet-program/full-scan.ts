// The note that a wallet owes a scan of the whole chain, which outlives a restart. Until that scan has
// ended, balances and history are only a part. The main process makes the note.
import type { Chain } from "../../../contract/networks.js";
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
  /** Spares the reports of the program, several a second, a look into the configuration each. */
  let isNoneOwed = false;
  let isFinishing = false;
  onSessionChange(invalidatePendingScanCache);

  /** The open wallet may owe a scan from now on. */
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
      const [identity, scan] = await readOwedScan();
      // A wallet that needs a rescan catches up too, and is as wrong as before.
      if (!identity || !scan?.startedAt) return false;
      isNoneOwed = true;
      await saveConfiguration({ pendingFullScan: { [identity]: null } }).catch((error: Error) =>
        log.warn("the end of a scan could not be noted:", error.message),
      );
      return true;
    } finally {
      isFinishing = false;
    }
  }

  /** Whether the open wallet shows wrong balances until the user has it read the chain again. */
  async function isRescanNeeded(): Promise<boolean> {
    const [, scan] = await readOwedScan();
    return scan?.startedAt === 0;
  }

  /** Of the open wallet, behind the wallet's identity. */
  async function readOwedScan() {
    const config = await readConfiguration().catch(() => null);
    if (!config) return [];
    const owed = Object.entries(config.pendingFullScan).find(
      ([, scan]) => scan?.chain === chain && isOpenWallet(scan.walletFile),
    );
    isNoneOwed = !owed;
    return owed ?? [];
  }

  return { invalidatePendingScanCache, finishPendingFullScan, isRescanNeeded };
}
