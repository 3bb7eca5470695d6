// The Zano page: binds its controls, and shows the wallet that was open last.
import type { WindowConfiguration } from "../bridge/records/configuration.js";
import { consumeReturnChain, consumeWelcomeIntent } from "./lib/chain-switch.js";
import { $, setText } from "./lib/dom/index.js";
import { initDialogScrollLock } from "./lib/scroll-lock.js";
import { initAutoLock } from "./lib/session/auto-lock.js";
import { initSyncDetails } from "./lib/sync/sync-details.js";
import { applyRandomTagline } from "./lib/tagline.js";
import { applyTheme, bootstrapTheme, getThemePref } from "./lib/theme.js";
import { initUpdateReadyPrompt } from "./lib/updates/update-ready.js";
import { initUpdaterUi } from "./lib/updates/updater-ui.js";
import { initWhatsNew } from "./lib/whats-new/whats-new.js";
import { initAutoRefresh } from "./zano/auto-refresh.js";
import { initBackendDisplay } from "./zano/backend-display.js";
import { initHistory } from "./zano/history/index.js";
import { initLock, lockWallet, refreshLockButtonState } from "./zano/lock.js";
import { initNavigation } from "./zano/navigation.js";
import { initNodeSwitch } from "./zano/node-switch.js";
import { promptForWallet } from "./zano/open-wallet.js";
import { initPluginHost } from "./zano/plugin-host.js";
import { initZanoPriceRefresh } from "./zano/price-refresh.js";
import { fetchInitialPrices } from "./zano/prices.js";
import { initReceive } from "./zano/receive-screen.js";
import { retrySyncNow } from "./zano/reconnect.js";
import { initRescanUi } from "./zano/rescan.js";
import { initSeedViews } from "./zano/seed.js";
import { initSend } from "./zano/send-screen.js";
import { initSettings } from "./zano/settings/index.js";
import { getSessionPassword, state } from "./zano/state.js";
import { startSyncFreshnessWatchdog } from "./zano/sync-freshness.js";
import { initUnlock } from "./zano/unlock/index.js";
import { switchView } from "./zano/views.js";
import { getDefaultWalletPath, pickFastestNode } from "./zano/wallet/index.js";
import { initWelcome } from "./zano/welcome.js";
import {
  initWizards,
  openCreateForm,
  openRestoreForm,
  setWelcomeReturnChain,
} from "./zano/wizards/index.js";

/**
 * Functions rather than values, so that whoever receives them sees the state at the moment of
 * asking. An empty password counts as locked.
 */
const isUnlocked = () => Boolean(getSessionPassword());
const isIdle = () => !state.uiBusy && !state.sendInProgress;

/**
 * Reads the configuration on each call and keeps no copy, so a changed setting counts from the
 * next call on.
 */
async function getAutoLockMinutes(): Promise<number> {
  return (await zano.configGet()).autoLockMinutes;
}

/**
 * The keys serve only as names in the error log. The order matters more: initFeatures runs the
 * entries from top to bottom.
 */
const FEATURES = {
  navigation: initNavigation,
  nodeSwitch: initNodeSwitch,
  welcome: initWelcome,
  wizards: initWizards,
  seedViews: initSeedViews,
  unlock: initUnlock,
  lock: initLock,
  history: initHistory,
  send: initSend,
  receive: initReceive,
  settings: initSettings,
  rescan: initRescanUi,
  plugins: () => void initPluginHost(),
  scrollLock: initDialogScrollLock,
  updater: initUpdaterUi,
  // Shares isIdle with the automatic lock below, so one rule covers both: neither may step in
  // while the interface is busy or a transfer is being sent.
  updatePrompt: () => initUpdateReadyPrompt({ isUnlocked, canPrompt: isIdle }),
  syncDetails: () => initSyncDetails({ onRetry: retrySyncNow }),
  autoLock: () =>
    initAutoLock({
      getMinutes: getAutoLockMinutes,
      isUnlocked,
      canLock: isIdle,
      onLock: lockWallet,
    }),
  autoRefresh: initAutoRefresh,
  prices: initZanoPriceRefresh,
  freshness: startSyncFreshnessWatchdog,
};

/** One that fails takes only itself along. */
function initFeatures(): void {
  // Object.entries keeps the order in which these keys are written.
  for (const [name, init] of Object.entries(FEATURES)) {
    // The try is inside the loop, so after an exception the loop goes on with the next feature.
    try {
      init();
    } catch (error) {
      console.error(`[renderer] ${name} failed:`, error);
    }
  }
}

/** The wallet used last, or else the default one. Answers "" when there is none. */
async function findWallet(config: WindowConfiguration | null): Promise<string> {
  // Without a configuration this is "", the same as when no wallet has been used yet.
  const lastWallet = config?.lastWalletPath.trim() ?? "";
  const walletFile = lastWallet || (await getDefaultWalletPath());
  // A check that fails counts as a missing file, so the start goes on to the welcome view instead
  // of stopping.
  if (walletFile && (await zano.walletFileExists(walletFile).catch(() => false))) return walletFile;
  // Forgets a path whose file wasn't found. The default wallet isn't tried in this run: if the
  // last path is "a" and "a" is gone, the answer is "", and only the next start, with no last
  // path, looks at the default one.
  if (lastWallet) zano.configSet({ lastWalletPath: "" }).catch(() => {});
  return "";
}

const WELCOME_ACTIONS: Record<string, () => unknown> = {
  create: openCreateForm,
  restore: openRestoreForm,
  // Goes through the page's own button, so it does whatever a user's click does. The button's
  // handler must be bound by then.
  open: () => $("btnLoadWallet")?.click(),
};

/** `intent` is what another chain's page sent the user here for. */
async function showFirstView(config: WindowConfiguration | null, intent: string): Promise<void> {
  // An intent skips the search, so no unlock prompt gets in the way of what the user came for.
  const walletFile = intent ? "" : await findWallet(config);
  if (walletFile) return promptForWallet(walletFile);
  switchView("welcome");
  // Comes after switchView, which would otherwise have the last word on the view. An intent of ""
  // or one that isn't in the table does nothing.
  void WELCOME_ACTIONS[intent]?.();
  await refreshLockButtonState();
}

async function useFastestNode({ daemonAddress }: WindowConfiguration): Promise<void> {
  const fastest = await pickFastestNode();
  // Saves only a real change: no answer, or the address already in use, leaves the configuration
  // alone.
  if (fastest && fastest !== daemonAddress.trim()) {
    await zano.configSet({ daemonAddress: fastest });
  }
}

async function start(): Promise<void> {
  applyRandomTagline($("brandTagline")!);
  // Read at every start, so that no later one finds them.
  const intent = consumeWelcomeIntent("zano");
  // Taken even if there is no intent, in which case it is dropped below.
  const returnChain = consumeReturnChain("zano");
  initFeatures();
  bootstrapTheme();
  setWelcomeReturnChain(intent ? returnChain : "");

  // If the configuration can't be read, the start goes on with null: the steps that need it are
  // skipped, and findWallet falls back to the default wallet.
  const config = await zano.configGet().catch(() => null);
  if (config && config.theme !== getThemePref()) applyTheme(config.theme);
  await showFirstView(config, intent);
  await initBackendDisplay();

  // What the unlock prompt doesn't need comes after it.
  if (config?.autoSelectNode) useFastestNode(config).catch(() => {});
  if (config) await initWhatsNew(config);
  void fetchInitialPrices();
  setText($("appVersionTag"), `v${await zano.appGetVersion()}`);
}

// An error that no step has caught ends the start here, and the steps after it don't run.
start().catch((error) => console.error("[init]", error));
