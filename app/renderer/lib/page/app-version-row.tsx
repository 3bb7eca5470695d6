import { SettingsRow } from "../settings/settings.js";
import { $, find, setText } from "../ui/dom.js";

/** The updater's row of Settings. */
export function AppVersionRow() {
  return (
    <SettingsRow
      title={
        <>
          App version <span id="settingsInfoVersion" class="chip" />
        </>
      }
      text={
        <span id="settingsUpdateStatus" role="status">
          —
        </span>
      }
    >
      <button id="btnCheckForUpdates" class="button" type="button">
        Check for updates
      </button>
      <button id="btnApplyUpdate" class="button primary" type="button" hidden>
        Restart & install
      </button>
    </SettingsRow>
  );
}

/** Shows the version here, and beside "Switch wallet" where that is a separate row. Called each time Settings opens. */
export async function showAppVersion(): Promise<void> {
  const version = await zano.appGetVersion().catch(() => "");
  $("settingsInfoVersion").textContent = version ? `v${version}` : "—";
  setText(find("appVersionTag"), version && `v${version}`);
}
