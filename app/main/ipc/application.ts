import { CHAINS, toChain } from "../../contract/networks.js";
import type { WalletLists } from "../../contract/records/application.js";
import { desktop } from "../../shell/index.js";
import { getUserDataPaths } from "../config/folders.js";
import { lockGroup } from "../groups/groups.js";
import { handle } from "../handle.js";
import { wipeKeys } from "../notes/keys.js";
import { PLUGINS_DIR } from "../plugins/folder.js";
import { closeWalletOf, loadNetwork } from "../wallets/engines.js";
import { listWallets } from "../wallets/wallet-lists.js";
import * as walletSession from "../wallets/wallet-session.js";
import { START_PAGES } from "../window/first-page.js";
import { pages } from "../window/pages.js";
import { openChain } from "./open-chain.js";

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
    pluginsDir: PLUGINS_DIR,
    availableChains: pages.getAvailableChains(),
  };
});

handle("app:getVersion", () => desktop.appVersion);

handle("app:relaunch", () => {
  lockGroup();
  walletSession.endAll();
  wipeKeys();
  CHAINS.forEach(closeWalletOf);
  desktop.relaunchAfterExit();
  desktop.quit();
});

handle("app:showNetworkSelector", async () => {
  await pages.loadPage(START_PAGES.selectNetwork);
  return { ok: true };
});

handle("app:showGetStarted", async () => {
  await pages.loadPage(START_PAGES.getStarted);
  return { ok: true };
});

handle("app:openChain", (choice) => openChain(pages, choice));

handle("app:listAllWallets", () => {
  const lists: WalletLists = {};
  for (const chain of CHAINS) {
    try {
      lists[chain] = listWallets(chain);
    } catch (error) {
      console.warn(`[ipc] the ${chain} wallets can't be listed:`, error);
    }
  }
  return lists;
});

handle("app:loadNetwork", ({ chain }) => loadNetwork(toChain(chain)));

handle("zano:listWallets", () => listWallets("zano"));
