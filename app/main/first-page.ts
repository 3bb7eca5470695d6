import { existsSync, readdirSync } from "node:fs";
import type { Chain } from "../bridge/records/application.js";
import type { Configuration } from "../bridge/records/configuration.js";
import { isChain } from "./chains.js";

export interface WalletPlaces {
  walletPath: string;
  moneroWalletPath: string;
  bitcoinWalletsDir: string;
  ethereumWalletsDir: string;
}

/** Below the pages' folder, as are all pages here. */
export const CHAIN_PAGES: Record<Chain, string> = {
  zano: "index.html",
  monero: "monero/index.html",
  bitcoin: "bitcoin/index.html",
  ethereum: "ethereum/index.html",
};

function holdsWalletFile(folder: string, ending: string): boolean {
  if (!existsSync(folder)) return false;
  const entries = readdirSync(folder, { withFileTypes: true });
  return entries.some((entry) => entry.isFile() && entry.name.toLowerCase().endsWith(ending));
}

function hasAnyWallet(config: Configuration, places: WalletPlaces): boolean {
  return (
    existsSync((config.lastWalletPath || places.walletPath).trim()) ||
    existsSync(config.monero.lastWalletPath || places.moneroWalletPath) ||
    existsSync(config.bitcoin.lastWalletPath) ||
    holdsWalletFile(places.bitcoinWalletsDir, ".btcw") ||
    existsSync(config.ethereum.lastWalletPath) ||
    holdsWalletFile(places.ethereumWalletsDir, ".ethw")
  );
}

/** Which page the application opens on. */
export function chooseFirstPage(config: Configuration, places: WalletPlaces): string {
  if (config.forceNetworkSelect === true) return "select-network.html";
  if (config._networkSelectionSeen !== true && !hasAnyWallet(config, places)) {
    return "get-started.html";
  }
  return CHAIN_PAGES[isChain(config.selectedChain) ? config.selectedChain : "zano"];
}
