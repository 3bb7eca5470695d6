// The Settings view, which can be used without an open wallet, too.
import { showAppVersion } from "../../lib/page/app-version-row.js";
import { readConfiguration } from "../../lib/page/configuration.js";
import { initThemeControls } from "../../lib/page/theme-controls.js";
import { initRevealFolder } from "../../lib/settings/reveal-folder.js";
import { initSecurityRows, showSecurityRows } from "../../lib/settings/security-rows.js";
import { $, setText } from "../../lib/ui/dom.js";
import { refreshUpdaterStatus } from "../../lib/updates/updater-ui.js";
import { onViewShown, switchView } from "../views.js";
import { initServers, probeServers, showServers } from "./servers.js";

const tell = (text: string) => setText($("settingsLog"), text);

export function initSettings(): void {
  initThemeControls();
  initRevealFolder(bitcoin.revealWalletsFolder);
  initSecurityRows({ tell });
  initServers(tell);
  for (const id of ["navSettings", "btnWelcomeSettings"]) {
    $(id).addEventListener("click", () => switchView("settings"));
  }
  $("btnSettingsSwitchWallet").addEventListener("click", () => switchView("welcome"));
  onViewShown((view) => {
    if (view === "settings") enterSettings().catch(() => {});
  });
}

async function enterSettings(): Promise<void> {
  // It spoke of the last visit.
  tell("");
  void showAppVersion();
  void refreshUpdaterStatus();
  const config = await readConfiguration();
  showSecurityRows(config);
  showServers(config);
  probeServers();
}
