// The Settings view of pages that have everything in one view, which also works without an open
// wallet.
import type { WindowConfiguration } from "../../../contract/records/configuration.js";
import { showAppVersion } from "../page/app-version-row.js";
import { readConfiguration } from "../page/configuration.js";
import { initThemeControls } from "../page/theme-controls.js";
import type { Session } from "../session/session.js";
import { $, setText } from "../ui/dom.js";
import { refreshUpdaterStatus } from "../updates/updater-ui.js";
import { initRevealFolder } from "./reveal-folder.js";
import { initSecurityRows, showSecurityRows } from "./security-rows.js";

interface WalletSettings {
  /** The page's bridge object. */
  engine: { revealWalletsFolder: () => Promise<string> };
  session: Pick<Session, "isUnlocked" | "currentWallet">;
  switchView: (view: "settings" | "welcome") => void;
  onViewShown: (listener: (view: string) => void) => void;
  /** Updates the page's own rows each time the view opens. */
  showOwnRows: (config: WindowConfiguration) => void;
}

export function initWalletSettings(options: WalletSettings): void {
  const { engine, session, switchView, onViewShown, showOwnRows } = options;

  async function enterSettings(): Promise<void> {
    // The message was about the last visit.
    tellInSettings("");
    const row = $<HTMLButtonElement>("btnViewSeed");
    row.disabled = !session.isUnlocked();
    row.title = row.disabled ? "Unlock the wallet first to view its seed phrase." : "";
    void showAppVersion();
    void refreshUpdaterStatus();
    const config = await readConfiguration();
    showSecurityRows(config);
    showOwnRows(config);
  }

  initThemeControls();
  initRevealFolder(engine.revealWalletsFolder);
  initSecurityRows({
    wallet: session.currentWallet,
    tell: tellInSettings,
  });
  for (const id of ["navSettings", "btnWelcomeSettings"]) {
    $(id).addEventListener("click", () => switchView("settings"));
  }
  $("btnSettingsSwitchWallet").addEventListener("click", () => switchView("welcome"));
  onViewShown((view) => {
    if (view === "settings") enterSettings().catch(() => {});
  });
}

/** Shows what a choice has changed, in the line below all rows. */
export function tellInSettings(text: string): void {
  const line = $("settingsLog");
  setText(line, text);
  // The page is taller than most windows.
  if (text) line.scrollIntoView({ block: "nearest" });
}
