// The "App version" row of Settings.
import { PRODUCT_SITE } from "../../../contract/build-settings.js";
import type { UpdaterEvent, UpdaterStatus } from "../../../contract/records/application.js";
import { $, setText } from "../ui/dom.js";
import { PREPARING_TEXT, restartIntoUpdate } from "./restart.js";

const MAX_ERROR_CHARS = 160;

const readyText = (version: string) => `v${version} downloaded — ready to install.`;

export function describeEvent(event: UpdaterEvent): string {
  switch (event.kind) {
    case "checking":
      return "Checking for updates…";
    case "no-update":
      return "You're on the latest version.";
    case "available":
      // Without `autoInstall` no download follows, so the text sends the user to the site instead.
      return event.autoInstall
        ? `v${event.version} available — downloading…`
        : `v${event.version} available — download the latest from ${PRODUCT_SITE}.`;
    case "downloading":
      return `Downloading${event.version ? ` v${event.version}` : ""}… ${event.percent}%`;
    case "downloaded":
      return readyText(event.version);
    case "error":
      return `Update error: ${shorten(event.error)}`;
  }
}

/**
 * The order of the checks decides what the user reads: a downloaded version hides a later error,
 * and an error hides an unfinished download. With `lastError` set and 40 percent loaded, the row
 * shows the error.
 */
export function describeStatus(status: UpdaterStatus): string {
  const { updateAvailable, downloadPercent, lastCheckAt } = status;
  if (status.isDev) return "Auto-update is disabled for development builds.";
  if (!status.supported) return "Auto-updates unavailable on this build.";
  if (status.downloadedVersion) return readyText(status.downloadedVersion);
  if (updateAvailable && !updateAvailable.autoInstall) {
    return describeEvent({ kind: "available", ...updateAvailable });
  }
  if (status.lastError) return describeEvent({ kind: "error", error: status.lastError });
  if (updateAvailable) {
    // Compared with null, not tested for truth, so that a download at its start still shows 0%.
    const progress = downloadPercent === null ? "" : ` ${downloadPercent}%`;
    return `Downloading v${updateAvailable.version}…${progress}`;
  }
  if (!lastCheckAt) return "Up to date.";
  const time = new Date(lastCheckAt).toLocaleTimeString([], { timeStyle: "short" });
  return `Up to date · checked ${time}`;
}

/** Called each time Settings opens. */
export async function refreshUpdaterStatus(): Promise<void> {
  const status = await zano.updaterStatus().catch(() => null);
  // Checked after the wait, since the user may have pressed the install button meanwhile. If the
  // status can't be read, the row stays as it is.
  if (!status || isRestarting()) return;
  say(describeStatus(status));
  offerInstall(status.downloadedVersion !== null);
}

/** Called once at the start of every chain page. */
export function initUpdaterUi(): void {
  zano.onUpdaterEvent((event) => {
    if (isRestarting()) return;
    say(describeEvent(event));
    // An error leaves the install button as it was: a version downloaded earlier may still be
    // ready.
    if (event.kind !== "error") offerInstall(event.kind === "downloaded");
  });
  const checkButton = $<HTMLButtonElement>("btnCheckForUpdates");
  checkButton.addEventListener("click", () => void check(checkButton));
  const installButton = $<HTMLButtonElement>("btnApplyUpdate");
  installButton.addEventListener("click", () => {
    say(PREPARING_TEXT);
    // `check` writes to the status line without asking `isRestarting`, so it must not start during
    // a restart.
    checkButton.disabled = true;
    void restartIntoUpdate(installButton).then((news) => {
      // `restartIntoUpdate` leaves its button disabled only when the restart goes ahead. After a
      // failure or a refusal both buttons work again.
      checkButton.disabled = installButton.disabled;
      // Null means that the user stayed, so the preparing text gives way to the current status.
      // The install button is enabled by now; otherwise the refresh would return early.
      return news === null ? refreshUpdaterStatus() : say(news);
    });
  });
}

/**
 * Keeps the first line only. One of 200 characters is cut to 157 plus the ellipsis; one of exactly
 * 160 stays whole.
 */
function shorten(error = "unknown"): string {
  const [line = ""] = error.split(/\r?\n/);
  return line.length > MAX_ERROR_CHARS ? `${line.slice(0, MAX_ERROR_CHARS - 3)}…` : line;
}

/** During a restart, the status line only shows its progress. */
function isRestarting(): boolean {
  // The disabled install button is itself the flag. `restartIntoUpdate` sets it before its first
  // wait, so disabling the button for another reason would silence the status line.
  return $<HTMLButtonElement>("btnApplyUpdate").disabled;
}

function say(text: string): void {
  setText($("settingsUpdateStatus"), text);
}

function offerInstall(isReady: boolean): void {
  $("btnApplyUpdate").toggleAttribute("hidden", !isReady);
}

async function check(button: HTMLButtonElement): Promise<void> {
  button.disabled = true;
  say("Checking for updates…");
  try {
    const answer = await zano.updaterCheck();
    // Nothing to say here: the listener in `initUpdaterUi` describes the events of the check.
    if (answer.ok) return;
    if (answer.reason === "dev-mode") say("Auto-update is disabled for development builds.");
    else if (answer.reason === "unavailable") say("Auto-updates unavailable.");
    else say(`Update check failed: ${shorten(answer.error)}`);
  } catch (error) {
    say(`Update check failed: ${shorten((error as Error).message)}`);
  } finally {
    button.disabled = false;
  }
}
