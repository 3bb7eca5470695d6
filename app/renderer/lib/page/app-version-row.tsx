import { SettingsRow } from "../settings/settings.js";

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
