import { existsSync, readdirSync } from "node:fs";
import path from "node:path";
import { type Chain, CHAINS, NETWORKS, toChain } from "../../contract/networks.js";
import type { Configuration } from "../../contract/records/configuration.js";
import { getLastWalletPath } from "../config/last-wallet.js";
import { mayExist } from "../silent-drives.js";

/** The pages of the main window that belong to no network. All page names are relative to the pages' folder. */
export const START_PAGES = {
  getStarted: "start/get-started.html",
  selectNetwork: "start/select-network.html",
};

/** Which page the application opens on. */
export function chooseFirstPage(
  config: Readonly<Configuration>,
  getWalletsDir: (chain: Chain) => string,
): string {
  if (config.forceNetworkSelect === true) return START_PAGES.selectNetwork;
  const isNew = !CHAINS.some((chain) => hasWallet(config, chain, getWalletsDir(chain)));
  if (config._networkSelectionSeen !== true && isNew) return START_PAGES.getStarted;
  return NETWORKS[toChain(config.selectedChain)].page;
}

function hasWallet(config: Readonly<Configuration>, chain: Chain, folder: string): boolean {
  const { defaultWallet, walletFileEnding } = NETWORKS[chain];
  const lastWallet = getLastWalletPath(config, chain);
  if (defaultWallet) return mayExist(lastWallet || path.join(folder, defaultWallet));
  return mayExist(lastWallet) || holdsWalletFile(folder, walletFileEnding);
}

function holdsWalletFile(folder: string, ending: string): boolean {
  if (!existsSync(folder)) return false;
  const entries = readdirSync(folder, { withFileTypes: true });
  return entries.some((entry) => entry.isFile() && entry.name.toLowerCase().endsWith(ending));
}
