import { compareNames } from "../../../contract/compare-names.js";
import { type Chain, CHAINS } from "../../../contract/networks.js";
import type { WalletEntry, WalletLists } from "../../../contract/records/application.js";
import { isSameWalletFile } from "./same-wallet-file.js";

/** Not cached, because wallets can be created or deleted at any time. Returns no lists when the request fails. */
export function readWalletLists(): Promise<WalletLists> {
  return zano.listAllWallets().catch(() => ({}));
}

/** A missing list doesn't count as empty: its network may have wallets. */
export function hasNoWallets(lists: WalletLists): boolean {
  return CHAINS.every((chain) => lists[chain]?.length === 0);
}

/** Returns the name itself, or with another number if the network has a wallet of that name. */
export async function findFreeName(chain: Chain, name: string): Promise<string> {
  const wallets = (await readWalletLists())[chain] ?? [];
  const taken = new Set(wallets.map((wallet) => wallet.name.toLowerCase()));
  const unnumbered = name.replace(/ \d+$/, "");
  let free = name;
  for (let number = 2; taken.has(free.toLowerCase()); number++) free = `${unnumbered} ${number}`;
  return free;
}

/** Sorts wallets by name, after the one that the user is most likely to look for. */
export function sortWallets(wallets: readonly WalletEntry[], firstFile: string): WalletEntry[] {
  const rank = ({ walletFile }: WalletEntry) => Number(!isSameWalletFile(walletFile, firstFile));
  return wallets.toSorted((a, b) => rank(a) - rank(b) || compareNames(a.name, b.name));
}
