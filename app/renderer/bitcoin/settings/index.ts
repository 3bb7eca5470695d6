// The Settings view, which can be used without an open wallet, too.
import { showAppVersion } from "../../lib/page/app-version-row.js";
import { readConfiguration } from "../../lib/page/configuration.js";
import { initThemeControls } from "../../lib/page/theme-controls.js";
import { initRevealFolder } from "../../lib/settings/reveal-folder.js";
import { initSecurityRows, showSecurityRows } from "../../lib/settings/security-rows.js";
import { $, setText } from "../../lib/ui/dom.js";
import { refreshUpdaterStatus } from "../../lib/updates/updater-ui.js";
import { isUnlocked } from "../state.js";
import { onViewShown, switchView } from "../views.js";
import { initServers, probeServers, showServers } from "./servers.js";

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

function tell(text: string): void {
  const line = $("settingsLog");
  setText(line, text);
  // The page is longer than most windows.
  if (text) line.scrollIntoView({ block: "nearest" });
}

async function enterSettings(): Promise<void> {
  // It spoke of the last visit.
  tell("");
  const row = $<HTMLButtonElement>("btnViewSeed");
  row.disabled = !isUnlocked();
  row.title = row.disabled ? "Unlock the wallet first to view its seed phrase." : "";
  void showAppVersion();
  void refreshUpdaterStatus();
  const config = await readConfiguration();
  showSecurityRows(config);
  showServers(config);
  probeServers();
}
