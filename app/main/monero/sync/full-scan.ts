import type { PendingFullScan } from "../../../contract/records/configuration.js";
import { getConfig } from "../../config/config.js";
import { findPendingFullScan } from "../../wallets/pending-full-scans.js";

/** The unfinished full scan of the wallet that was opened last; null if there is none. */
export function getPendingFullScan(): PendingFullScan | null {
  return findPendingFullScan({ chain: "monero", walletFile: getConfig().monero.lastWalletPath });
}
