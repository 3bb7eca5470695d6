// The Zano page's entry point: the features it binds, and how it finds the wallet that was open
// last.
import type { WindowConfiguration } from "../../contract/records/configuration.js";
import { initWalletMenu } from "../lib/chooser/wallet-menu.js";
import { initWelcomeLauncher } from "../lib/chooser/welcome-launcher.js";
import { initGroupsUiHost } from "../lib/groups/groups-host.js";
import { applyRandomTagline } from "../lib/page/tagline.js";
import { initSyncDetails } from "../lib/sync/sync-details.js";
import { $ } from "../lib/ui/dom.js";
import { startWalletPage } from "../lib/wallet-page/start-wallet-page.js";
import { initAlias } from "./alias/alias-surfaces.js";
import { initAutoRefresh } from "./backend/auto-refresh.js";
import { initBackendDisplay } from "./backend/backend-display.js";
import { initNodeSwitch } from "./backend/node-switch.js";
import { saveFastestNode } from "./backend/nodes.js";
import { getDefaultWalletPath } from "./backend/program.js";
import { initRescanUi } from "./backend/rescan.js";
import { initMissingProgramStart, retrySyncNow } from "./backend/restart.js";
import { startSyncFreshnessWatchdog } from "./backend/sync-freshness.js";
import { initHistory } from "./history/controls.js";
import { initRestoredWallet } from "./history/restored-wallet.js";
import { initNavigation } from "./navigation.js";
import { initNotesSync } from "./notes/sync.js";
import { initPluginHost } from "./plugin-host.js";
import { initReceive } from "./receive/index.js";
import { initSeedViews } from "./seed/index.js";
import { initSend } from "./send/send-screen.js";
import { holdWindow, mayCloseWallet } from "./session/close-question.js";
import { initLock, lockToWelcome, lockWallet, refreshLockButtonState } from "./session/lock.js";
import { openWalletFromLauncher, promptForWallet } from "./session/open-wallet.js";
import { initUnlock } from "./session/unlock.js";
import { initSettings } from "./settings/index.js";
import { isUnlocked, state } from "./state.js";
import { initSwap } from "./swap/index.js";
import { onViewShown, switchView } from "./views.js";
import { refreshPrices } from "./wallet/asset-price.js";
import { initPriceRefresh } from "./wallet/price-refresh.js";
import { formOpeners, initWizards, setWelcomeReturnChain } from "./wizards/index.js";

/**
 * Clicks the welcome view's own button instead of opening a file dialog itself, so that the
 * launcher's extra action and the welcome action both run whatever that button does. The button is
 * looked up at each call, not when the page loads.
 */
const chooseFile = () => $("btnLoadWallet").click();

// The features are handed over as functions and none is called here, so when each one runs is up
// to startWalletPage. isIdle and findLastWallet can be passed before their text because function
// declarations are hoisted.
void startWalletPage({
  chain: "zano",
  features: {
    tagline: () => applyRandomTagline($("brandTagline")),
    groups: () =>
      initGroupsUiHost({
        openWalletHere: openWalletFromLauncher,
        // A getter, since the open wallet changes while the page lives; a plain value would stay
        // what it was at startup.
        getCurrentWalletFile: () => state.currentWalletFile,
        hasActiveSession: isUnlocked,
        lockWallet: () => lockWallet(lockToWelcome),
      }),
    navigation: initNavigation,
    nodeSwitch: initNodeSwitch,
    walletMenu: () =>
      initWalletMenu({
        ...formOpeners,
        showWelcome: () => switchView("welcome"),
      }),
    launcher: () =>
      initWelcomeLauncher({
        ...formOpeners,
        onViewShown,
        extraActions: [{ label: "Open Wallet File", onPick: chooseFile }],
      }),
    wizards: initWizards,
    seedViews: initSeedViews,
    unlock: initUnlock,
    lock: initLock,
    history: initHistory,
    restoredWallet: initRestoredWallet,
    notesSync: initNotesSync,
    send: initSend,
    receive: initReceive,
    swap: initSwap,
    alias: initAlias,
    settings: initSettings,
    rescan: initRescanUi,
    plugins: initPluginHost,
    syncDetails: () => initSyncDetails({ onRetry: retrySyncNow }),
    autoRefresh: initAutoRefresh,
    missingProgram: initMissingProgramStart,
    prices: initPriceRefresh,
    freshness: startSyncFreshnessWatchdog,
  },
  isUnlocked,
  isIdle,
  mayCloseWallet,
  holdWindow,
  // The wrapper drops any arguments of the caller. lockWallet takes a function such as
  // lockToWelcome as its first one, so a stray argument would be taken for that.
  lockWallet: () => lockWallet(),
  findLastWallet,
  promptForWallet,
  showWelcome() {
    switchView("welcome");
    void refreshLockButtonState();
  },
  welcomeActions: {
    create: formOpeners.onCreateHere,
    restore: formOpeners.onRestoreHere,
    open: chooseFile,
  },
  setWelcomeReturnChain,
  // Only the first step is awaited. If it rejects, the other two don't start and the rejection
  // goes to the caller.
  async afterFirstView() {
    await initBackendDisplay();
    // Runs alongside the price refresh. Its failure is dropped here, as nothing awaits it and it
    // would otherwise surface as an unhandled rejection.
    saveFastestNode().catch(() => {});
    void refreshPrices();
  },
});

/** A file dialog that was left open doesn't count as work. */
function isIdle(): boolean {
  const isWorking = state.uiBusy && !state.isChoosingFile;
  // A payment under way counts by itself: with uiBusy, isChoosingFile and sendInProgress all true,
  // isWorking is false, yet the page still isn't idle.
  return !isWorking && !state.sendInProgress;
}

/** The wallet used last, or else the default one. */
async function findLastWallet(config: WindowConfiguration | null): Promise<string> {
  // A missing configuration or a path of blanks falls through to the default. A last path whose
  // file is gone does not: the result is then "", and the default isn't tried.
  const walletFile = config?.lastWalletPath.trim() || (await getDefaultWalletPath());
  // An empty path skips the check, and a check that fails counts as a missing file, so callers get
  // "" in each of these cases.
  const exists = walletFile && (await zano.walletFileExists(walletFile).catch(() => false));
  return exists ? walletFile : "";
}
