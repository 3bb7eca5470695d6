// The Zano page: binds its controls, and shows the wallet that was open last.
import type { WindowConfiguration } from "../../bridge/records/configuration.js";
import { consumeReturnChain, consumeWelcomeIntent } from "../lib/page/chain-switch.js";
import { readConfiguration, saveConfiguration } from "../lib/page/configuration.js";
import { initDialogScrollLock } from "../lib/page/scroll-lock.js";
import { applyRandomTagline } from "../lib/page/tagline.js";
import { applyTheme, bootstrapTheme, getThemePref } from "../lib/page/theme.js";
import { initAutoLock } from "../lib/session/auto-lock.js";
import { initSyncDetails } from "../lib/sync/sync-details.js";
import { $ } from "../lib/ui/dom.js";
import { initUpdateReadyPrompt } from "../lib/updates/update-ready.js";
import { initUpdaterUi } from "../lib/updates/updater-ui.js";
import { initWhatsNew } from "../lib/updates/whats-new.js";
import { initAutoRefresh } from "./backend/auto-refresh.js";
import { initBackendDisplay } from "./backend/backend-display.js";
import { initNodeSwitch } from "./backend/node-switch.js";
import { pickFastestNode } from "./backend/nodes.js";
import { getDefaultWalletPath } from "./backend/program.js";
import { retrySyncNow } from "./backend/reconnect.js";
import { initRescanUi } from "./backend/rescan.js";
import { startSyncFreshnessWatchdog } from "./backend/sync-freshness.js";
import { initHistory } from "./history/controls.js";
import { initNavigation } from "./navigation.js";
import { initPluginHost } from "./plugin-host.js";
import { initReceive } from "./receive/index.js";
import { initSeedViews } from "./seed/index.js";
import { initSend } from "./send/send-screen.js";
import { initLock, lockWallet, refreshLockButtonState } from "./session/lock.js";
import { promptForWallet } from "./session/open-wallet.js";
import { initUnlock } from "./session/unlock.js";
import { initWelcome } from "./session/welcome.js";
import { initSettings } from "./settings/index.js";
import { getSessionPassword, state } from "./state.js";
import { switchView } from "./views.js";
import { initZanoPriceRefresh } from "./wallet/price-refresh.js";
import { fetchInitialPrices } from "./wallet/prices.js";
import {
  initWizards,
  openCreateForm,
  openRestoreForm,
  setWelcomeReturnChain,
} from "./wizards/index.js";

const isUnlocked = () => Boolean(getSessionPassword());
const isIdle = () => !state.uiBusy && !state.sendInProgress;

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

const WELCOME_ACTIONS: Record<string, () => unknown> = {
  create: openCreateForm,
  restore: openRestoreForm,
  open: () => $("btnLoadWallet").click(),
};

start().catch((error) => console.error("[init]", error));

async function getAutoLockMinutes(): Promise<number> {
  return (await readConfiguration()).autoLockMinutes;
}

async function start(): Promise<void> {
  applyRandomTagline($("brandTagline"));
  // Read at every start, so that no later one finds them.
  const intent = consumeWelcomeIntent("zano");
  const returnChain = consumeReturnChain("zano");
  initFeatures();
  bootstrapTheme();
  setWelcomeReturnChain(intent ? returnChain : "");

  const config = await readConfiguration().catch(() => null);
  if (config && config.theme !== getThemePref()) applyTheme(config.theme);
  await showFirstView(config, intent);
  await initBackendDisplay();

  // What the unlock prompt doesn't need comes after it.
  if (config?.autoSelectNode) useFastestNode(config).catch(() => {});
  if (config) await initWhatsNew(config);
  void fetchInitialPrices();
}

/** One that fails takes only itself along. */
function initFeatures(): void {
  for (const [name, init] of Object.entries(FEATURES)) {
    try {
      init();
    } catch (error) {
      console.error(`[renderer] ${name} failed:`, error);
    }
  }
}

/** `intent` is what another chain's page sent the user here for. */
async function showFirstView(config: WindowConfiguration | null, intent: string): Promise<void> {
  const walletFile = intent ? "" : await findWallet(config);
  if (walletFile) return promptForWallet(walletFile);
  switchView("welcome");
  void WELCOME_ACTIONS[intent]?.();
  await refreshLockButtonState();
}

/** The wallet used last, or else the default one. Answers "" when there is none. */
async function findWallet(config: WindowConfiguration | null): Promise<string> {
  const lastWallet = config?.lastWalletPath.trim() ?? "";
  const walletFile = lastWallet || (await getDefaultWalletPath());
  if (walletFile && (await zano.walletFileExists(walletFile).catch(() => false))) return walletFile;
  if (lastWallet) saveConfiguration({ lastWalletPath: "" }).catch(() => {});
  return "";
}

async function useFastestNode({ daemonAddress }: WindowConfiguration): Promise<void> {
  const fastest = await pickFastestNode();
  if (fastest && fastest !== daemonAddress.trim()) {
    await saveConfiguration({ daemonAddress: fastest });
  }
}
