// The Monero page: what it binds.
import { startWalletPage } from "../lib/page/start-wallet-page.js";
import { isUnlocked, setSessionPassword, state } from "./state.js";
import { switchView } from "./views.js";

const showWelcome = () => switchView("welcome");

void startWalletPage({
  chain: "monero",
  features: {},
  isUnlocked,
  isIdle: () => !state.sendInProgress,
  lockWallet: setSessionPassword,
  findLastWallet: () => "",
  promptForWallet: showWelcome,
  showWelcome,
  welcomeActions: {},
  setWelcomeReturnChain() {},
});
