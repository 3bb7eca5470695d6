// The Monero page's entry point.
import { startSessionPage } from "../lib/wallet-page/session-page.js";
import { initAccounts } from "./accounts/account-list.js";
import { initRefresh, kickPostUnlockRefresh } from "./backend/refresh.js";
import { initRestart } from "./backend/restart.js";
import { initHistory } from "./history/rows.js";
import { initNavigation } from "./navigation.js";
import { initReceive } from "./receive/index.js";
import { findOldestBlock, initRescanUi } from "./rescan.js";
import { SECRETS } from "./seed/seed-dialogs.js";
import { initSend } from "./send/send-screen.js";
import { engine } from "./session/engine.js";
import { chooseFastestNode, prepareUnlock } from "./session/fastest-node.js";
import { followLeftRun } from "./session/left-run.js";
import { initLostFiles } from "./session/lost-files.js";
import { NEW_WALLET_SECRETS } from "./session/new-wallet-views.js";
import { createWalletMakers } from "./session/new-wallets.js";
import { findSilentNode, initNodeCheck, resetNodeCheck } from "./session/node-check.js";
import { initSettings } from "./settings/index.js";
import { session, state } from "./state.js";
import { initSwap } from "./swap/index.js";
import { initSyncDisplay, setConnectionPhase } from "./sync/sync-display.js";
import { onViewShown, switchView } from "./views.js";
import { initWalletDisplay, renderWallet } from "./wallet/render-wallet.js";

void startSessionPage({
  chain: "monero",
  state,
  session,
  engine,
  views: { switchView, onViewShown },
  renderWallet,
  catchUp: kickPostUnlockRefresh,
  setConnectionPhase,
  prepareUnlock,
  followWaits: followLeftRun,
  findObstacle: findSilentNode,
  initOwnParts: initNodeCheck,
  resetOwnParts: resetNodeCheck,
  formSecrets: NEW_WALLET_SECRETS,
  createMakers: createWalletMakers,
  initOwnLocks: initLostFiles,
  seed: {
    secrets: SECRETS,
    async fetchSecrets() {
      const keys = await monero.showKeys();
      return { values: { ...keys, restoreHeight: keys.restoreHeight || findOldestBlock() } };
    },
  },
  features: {
    sidebar: initNavigation,
    fastestNode: chooseFastestNode,
    walletDisplay: initWalletDisplay,
    accounts: initAccounts,
    history: initHistory,
    receive: initReceive,
    send: initSend,
    swap: initSwap,
    settings: initSettings,
    rescan: initRescanUi,
    refresh: initRefresh,
    restart: initRestart,
    sync: initSyncDisplay,
  },
  isIdle: () => !state.sendInProgress,
});
