import { desktop } from "../../shell/index.js";
import { stopChain } from "../chain-backends.js";
import { CHAINS } from "../chains.js";
import { getUserDataPaths } from "../config.js";
import { wipeKeys } from "../notes-sync.js";
import * as sessionVault from "../session-vault.js";
import {
  listBitcoinWallets,
  listEthereumWallets,
  listMoneroWallets,
  listZanoWallets,
} from "../wallet-lists.js";
import * as walletSession from "../wallet-session.js";
import { handle } from "./handle.js";
import { openChain } from "./open-chain.js";
import { pages } from "./pages.js";

handle("app:getPaths", () => {
  const paths = getUserDataPaths();
  return {
    userData: paths.userData,
    walletsDir: paths.walletsDir,
    walletPath: paths.walletPath,
    moneroWalletsDir: paths.moneroWalletsDir,
    moneroWalletPath: paths.moneroWalletPath,
    moneroRuntimeDir: paths.moneroRuntimeDir,
    moneroRuntimePath: paths.moneroRuntimePath,
    bitcoinWalletsDir: paths.bitcoinWalletsDir,
    ethereumWalletsDir: paths.ethereumWalletsDir,
    availableChains: pages.getAvailableChains(),
  };
});

handle("app:getVersion", () => desktop.appVersion);

handle("app:relaunch", () => {
  sessionVault.clear();
  walletSession.endAll();
  wipeKeys();
  CHAINS.forEach(stopChain);
  desktop.relaunchAfterExit();
  desktop.quit();
});

handle("app:showNetworkSelector", async () => {
  await pages.loadPage("select-network.html");
  return { ok: true };
});

handle("app:showGetStarted", async () => {
  await pages.loadPage("get-started.html");
  return { ok: true };
});

handle("app:openChain", (choice) => openChain(pages, choice));

handle("app:listAllWallets", () => ({
  zano: listZanoWallets(),
  monero: listMoneroWallets(),
  bitcoin: listBitcoinWallets(),
  ethereum: listEthereumWallets(),
}));

handle("zano:listWallets", listZanoWallets);
