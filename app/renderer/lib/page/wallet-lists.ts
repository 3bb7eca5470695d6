import { compareNames } from "../../../contract/compare-names.js";
import { CHAINS } from "../../../contract/networks.js";
import type { WalletEntry, WalletLists } from "../../../contract/records/application.js";
import { isSameWalletFile } from "./same-wallet-file.js";

/** Read anew each time: a wallet can be made or deleted at any time. Without an answer no network is known. */
export function readWalletLists(): Promise<WalletLists> {
  return zano.listAllWallets().catch(() => ({}));
}

/** Where a list is missing, there may be some. */
export function hasNoWallets(lists: WalletLists): boolean {
  return CHAINS.every((chain) => lists[chain]?.length === 0);
}

/** By name, behind the one that the user is most likely to look for. */
export function sortWallets(wallets: readonly WalletEntry[], firstFile: string): WalletEntry[] {
  const rank = ({ walletFile }: WalletEntry) => Number(!isSameWalletFile(walletFile, firstFile));
  return wallets.toSorted((a, b) => rank(a) - rank(b) || compareNames(a.name, b.name));
}
