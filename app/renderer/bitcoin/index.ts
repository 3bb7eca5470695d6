// The Bitcoin page: what it binds, and how it finds the wallet that was open last.
import { startWalletPage } from "../lib/page/start-wallet-page.js";
import { initWalletDisplay } from "./account/render-wallet.js";
import { initReceive } from "./receive/index.js";
import { initSend } from "./send/send-screen.js";
import { isUnlocked, state } from "./state.js";
import { switchView } from "./views.js";

void startWalletPage({
  chain: "bitcoin",
  features: {
    walletDisplay: initWalletDisplay,
    receive: initReceive,
    send: initSend,
  },
  isUnlocked,
  isIdle: () => !state.sendInProgress,
  lockWallet: () => {},
  findLastWallet: (config) => config?.bitcoin.lastWalletPath.trim() ?? "",
  promptForWallet: () => {},
  showWelcome: () => switchView("welcome"),
  welcomeActions: {},
  setWelcomeReturnChain: () => {},
});
