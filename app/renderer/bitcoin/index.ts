// The Bitcoin page: what it binds, and how it finds the wallet that was open last.
import type { WindowConfiguration } from "../../bridge/records/configuration.js";
import { startWalletPage } from "../lib/page/start-wallet-page.js";
import { initWelcome } from "../lib/session/welcome.js";
import { initWalletDisplay } from "./account/render-wallet.js";
import { initNavigation } from "./navigation.js";
import { initReceive } from "./receive/index.js";
import { initSend } from "./send/send-screen.js";
import {
  initWizards,
  openCreateForm,
  openRestoreForm,
  setWelcomeReturnChain,
} from "./session/new-wallets.js";
import {
  initUnlock,
  lockWallet,
  openWalletFromLauncher,
  promptForWallet,
} from "./session/sessions.js";
import { initSettings } from "./settings/index.js";
import { isUnlocked, state } from "./state.js";
import { onViewShown, switchView } from "./views.js";

void startWalletPage({
  chain: "bitcoin",
  features: {
    navigation: initNavigation,
    welcome: () =>
      initWelcome({
        onViewShown,
        listWallets: bitcoin.listWallets,
        getLastWallet: (config) => config.bitcoin.lastWalletPath,
        openWallet: openWalletFromLauncher,
      }),
    wizards: initWizards,
    unlock: initUnlock,
    walletDisplay: initWalletDisplay,
    receive: initReceive,
    send: initSend,
    settings: initSettings,
  },
  isUnlocked,
  // A question that nobody answers holds nothing back.
  isIdle: () => !state.sendInProgress,
  lockWallet,
  findLastWallet,
  promptForWallet,
  showWelcome: () => switchView("welcome"),
  welcomeActions: { create: openCreateForm, restore: openRestoreForm },
  setWelcomeReturnChain,
});

async function findLastWallet(config: WindowConfiguration | null): Promise<string> {
  const walletFile = config?.bitcoin.lastWalletPath.trim() ?? "";
  // No password opens a file that is gone.
  return walletFile && (await zano.walletFileExists(walletFile)) ? walletFile : "";
}
