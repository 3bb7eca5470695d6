// The mark of a restore or rescan that has not been seen to finish. The page and the requests write it
// into the configuration, so that a scan interrupted by a restart of the application still counts as one.
import path from "node:path";
import type { PendingFullScan } from "../../../bridge/records/configuration.js";
import { getConfig } from "../../config/config.js";

/** Of the wallet that was opened last; null when none is outstanding. */
export function getPendingFullScan(): PendingFullScan | null {
  try {
    const { pendingFullScan, monero } = getConfig();
    if (pendingFullScan?.chain !== "monero" || !pendingFullScan.walletFile) return null;
    const opened = monero.lastWalletPath;
    const isItsWallet =
      !opened || path.resolve(opened) === path.resolve(pendingFullScan.walletFile);
    return isItsWallet ? pendingFullScan : null;
  } catch {
    return null;
  }
}
