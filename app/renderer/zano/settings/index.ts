// The Settings view.
import { showAppVersion } from "../../lib/page/app-version-row.js";
import { readConfiguration } from "../../lib/page/configuration.js";
import { initThemeControls } from "../../lib/page/theme-controls.js";
import { $ } from "../../lib/ui/dom.js";
import { refreshUpdaterStatus } from "../../lib/updates/updater-ui.js";
import { showAliases } from "../alias/alias-surfaces.js";
import { paintExeOverride } from "../backend/program.js";
import { initSharingCard } from "../notes/sharing-card.js";
import { getSessionPassword, state } from "../state.js";
import { onViewShown, setSettingsActiveTab, switchView } from "../views.js";
import { initBackendControls, showProgram } from "./backend-controls.js";
import { initCompanion, loadCompanionState } from "./companion.js";
import { initNetwork, probeNodes, showNetwork } from "./network.js";
import { initPlugins, renderPluginsList } from "./plugins.js";
import { initSecurity, showSecurity } from "./security.js";
import { initWalletFiles } from "./wallet-files.js";

/** Updates every control from the configuration. */
export async function loadSettingsIntoView(): Promise<void> {
  // These rows depend only on the session, so they are updated before the wait and stay right even
  // if the configuration can't be read.
  showWalletRows();
  const config = await readConfiguration();
  showNetwork(config);
  showSecurity(config);
  paintExeOverride(config.simplewalletExePath.trim());
}

/**
 * Binds the listeners once, so the elements of all tabs must already be in the page. Values are
 * filled in later, at each showing of the view, by enterSettings.
 */
export function initSettings(): void {
  initThemeControls();
  initNetwork();
  initSecurity();
  initBackendControls();
  initWalletFiles();
  initSharingCard();
  initPlugins();
  initCompanion();

  for (const id of ["navSettings", "btnWelcomeSettings"]) {
    $(id).addEventListener("click", () => switchView("settings"));
  }
  $("btnSettingsSwitchWallet").addEventListener("click", () => switchView("welcome"));
  for (const tab of document.querySelectorAll<HTMLElement>(".settingsTab")) {
    // Every tab element needs a data-tab attribute; the exclamation mark only silences the type
    // check.
    tab.addEventListener("click", () => setSettingsActiveTab(tab.dataset.tab!));
  }
  onViewShown((view) => {
    if (view === "settings") enterSettings();
  });
}

/** Without an open wallet, some rows would do nothing. */
function showWalletRows(): void {
  // Locking needs just a chosen wallet file, while rescanning and the seed phrase need the session
  // password. With a wallet chosen but locked, the first button works and the other two are
  // disabled.
  $("btnSettingsLockWallet").toggleAttribute("disabled", !state.currentWalletFile);
  $("btnSettingsRescanWallet").toggleAttribute("disabled", !getSessionPassword());
  const row = $<HTMLButtonElement>("btnViewSeed");
  row.disabled = !getSessionPassword();
  row.title = row.disabled
    ? "Unlock the wallet first to view its seed phrase."
    : "Reveal this wallet's seed phrase (requires confirmation)";
}

function enterSettings(): void {
  // Nodes are probed only once the saved node is shown. If loading fails, probing is skipped and
  // the error stops here. The calls below don't wait for this one, so a slow or failed load
  // doesn't hold up the other rows.
  loadSettingsIntoView().then(probeNodes, () => {});
  void showAppVersion();
  void showProgram();
  void refreshUpdaterStatus();
  void renderPluginsList();
  void loadCompanionState();
  void showAliases();
}
