// What Settings does on the page of a phrase wallet, which has it without an open wallet, too.
import type { WindowConfiguration } from "../../../bridge/records/configuration.js";
import { showAppVersion } from "../page/app-version-row.js";
import { readConfiguration } from "../page/configuration.js";
import { initThemeControls } from "../page/theme-controls.js";
import { initRevealFolder } from "../settings/reveal-folder.js";
import { initSecurityRows, showSecurityRows } from "../settings/security-rows.js";
import { $, setText } from "../ui/dom.js";
import { refreshUpdaterStatus } from "../updates/updater-ui.js";

interface PhraseWalletSettings {
  /** The page's bridge object. */
  engine: { revealWalletsFolder: () => Promise<unknown> };
  isUnlocked: () => boolean;
  switchView: (view: "settings" | "welcome") => void;
  onViewShown: (listener: (view: string) => void) => void;
  /** Brings the page's own rows in line, each time the view opens. */
  showOwnRows: (config: WindowConfiguration) => void;
}

export function initPhraseWalletSettings(options: PhraseWalletSettings): void {
  const { engine, isUnlocked, switchView, onViewShown, showOwnRows } = options;

  async function enterSettings(): Promise<void> {
    // It spoke of the last visit.
    tellInSettings("");
    const row = $<HTMLButtonElement>("btnViewSeed");
    row.disabled = !isUnlocked();
    row.title = row.disabled ? "Unlock the wallet first to view its seed phrase." : "";
    void showAppVersion();
    void refreshUpdaterStatus();
    const config = await readConfiguration();
    showSecurityRows(config);
    showOwnRows(config);
  }

  initThemeControls();
  initRevealFolder(engine.revealWalletsFolder);
  initSecurityRows({ tell: tellInSettings });
  for (const id of ["navSettings", "btnWelcomeSettings"]) {
    $(id).addEventListener("click", () => switchView("settings"));
  }
  $("btnSettingsSwitchWallet").addEventListener("click", () => switchView("welcome"));
  onViewShown((view) => {
    if (view === "settings") enterSettings().catch(() => {});
  });
}

/** In the line below all rows: what a choice has changed. */
export function tellInSettings(text: string): void {
  const line = $("settingsLog");
  setText(line, text);
  // The page is longer than most windows.
  if (text) line.scrollIntoView({ block: "nearest" });
}
