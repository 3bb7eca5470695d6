// Marks for restores and rescans that haven't been seen to finish, one for each wallet. They are stored in the
// configuration, so that a scan interrupted by a restart of the application still counts as one.
import type { PendingFullScan } from "../../contract/records/configuration.js";
import type { MemberTarget } from "../../contract/records/groups.js";
import { getConfig, setConfig } from "../config/config.js";
import { walletIdentity } from "../wallet-path.js";

export function findPendingFullScan(wallet: MemberTarget): PendingFullScan | null {
  return getConfig().pendingFullScan[walletIdentity(wallet)] ?? null;
}

export function markPendingFullScan(scan: PendingFullScan): void {
  change(scan, scan);
}

export function clearPendingFullScan(wallet: MemberTarget): void {
  if (findPendingFullScan(wallet)) change(wallet, null);
}

/** Errors are only logged: without its mark a scan still runs, and the user just sees less about it. */
function change(wallet: MemberTarget, scan: PendingFullScan | null): void {
  try {
    setConfig({ pendingFullScan: { [walletIdentity(wallet)]: scan } });
  } catch (error) {
    console.warn("[wallets] full scan not recorded:", (error as Error).message);
  }
}
