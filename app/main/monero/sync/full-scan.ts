import type { PendingFullScan } from "../../../contract/records/configuration.js";
import { getConfig } from "../../config/config.js";
import { findPendingFullScan } from "../../wallets/pending-full-scans.js";

/** Of the wallet that was opened last; null when none is outstanding. */
export function getPendingFullScan(): PendingFullScan | null {
  return findPendingFullScan({ chain: "monero", walletFile: getConfig().monero.lastWalletPath });
}
