// Marks wallets that were restored from their words until they are known to have received something. Such a
// wallet may stay empty because something was wrong with the words, which the page then explains.
import type { RestoredWallet } from "../../contract/records/configuration.js";
import type { MemberTarget } from "../../contract/records/groups.js";
import { getConfig, setConfig } from "../config/config.js";
import { walletIdentity } from "../wallet-path.js";

export function markRestored(wallet: RestoredWallet): void {
  change(wallet, wallet);
}

export function clearRestored(wallet: MemberTarget): void {
  if (findRestored(wallet)) change(wallet, null);
}

/** Called when the chain is read again from another block; 0 is the first one. */
export function noteNewStart(wallet: MemberTarget, startHeight: number): void {
  const restored = findRestored(wallet);
  if (restored) change(wallet, { ...restored, startHeight });
}

function findRestored(wallet: MemberTarget): RestoredWallet | null {
  return getConfig().restoredWallets[walletIdentity(wallet)] ?? null;
}

/** Errors are only logged, because the wallet itself doesn't need its mark. */
function change(wallet: MemberTarget, restored: RestoredWallet | null): void {
  try {
    setConfig({ restoredWallets: { [walletIdentity(wallet)]: restored } });
  } catch (error) {
    console.warn("[wallets] restored wallet not recorded:", (error as Error).message);
  }
}
