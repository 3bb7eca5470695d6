// Offers a restart as soon as a new version is downloaded and the open wallet is idle: a wallet that
// stays open for weeks never restarts by itself.
import type { WindowConfiguration } from "../../../contract/records/configuration.js";
import { readConfiguration, saveConfiguration } from "../page/configuration.js";
import { $, setText } from "../ui/dom.js";
import { showUnasked } from "../ui/show-dialog.js";
import { PREPARING_TEXT, restartIntoUpdate } from "./restart.js";

export interface UpdateReadyGates {
  isUnlocked: () => boolean;
  /** False while the page does something that a dialog must not disturb. */
  canPrompt: () => boolean;
}

/** Longer than other questions wait after a dialog closes, so that they come first. */
const RETRY_AFTER_DIALOG_MS = 600;
const RETRY_WHILE_BUSY_MS = 30_000;
/** How long "Later" lasts. Not longer, because the update may fix something that puts money at risk. */
const LATER_MS = 24 * 60 * 60_000;

let gates: UpdateReadyGates = { isUnlocked: () => false, canPrompt: () => true };
let pendingVersion = "";
/** The version named in the dialog. */
let offeredVersion = "";
/** The last "Later" on this page, which may not be saved yet. */
let dismissed = { version: "", at: 0 };
let retryTimer: ReturnType<typeof setTimeout> | undefined;

const readyText = (version: string) =>
  `Wallet v${version} has been downloaded and is ready to install.`;
const retryAfterDialog = () => retryAfter(RETRY_AFTER_DIALOG_MS);

/** Called once at the start of every chain page. */
export function initUpdateReadyPrompt(pageGates: UpdateReadyGates): void {
  gates = pageGates;
  const dialog = $<HTMLDialogElement>("updateReadyDialog");
  const dismiss = () => {
    dismissed = { version: offeredVersion, at: Date.now() };
    saveConfiguration({
      updateReadyDismissedVersion: dismissed.version,
      updateReadyDismissedAt: dismissed.at,
    }).catch(() => {});
  };
  // The Esc key closes the dialog by itself.
  dialog.addEventListener("cancel", dismiss);
  $("btnUpdateReadyLater").addEventListener("click", () => {
    dismiss();
    dialog.close();
  });
  const restartButton = $<HTMLButtonElement>("btnUpdateReadyRestart");
  restartButton.addEventListener("click", () => {
    const version = offeredVersion;
    let isWanted = true;
    // The user may change their mind while the update is being unpacked.
    dialog.addEventListener("close", () => (isWanted = false), { once: true });
    setText($("updateReadyText"), PREPARING_TEXT);
    void restartIntoUpdate(restartButton, () => isWanted).then((news) =>
      setText($("updateReadyText"), news ?? readyText(version)),
    );
  });
  zano.onUpdaterEvent((event) => {
    if (event.kind === "downloaded") offer(event.version);
  });
}

/** Called after an unlock: the download may have finished while the wallet was locked, or long before. */
export async function maybeShowUpdateReady(): Promise<void> {
  const status = await zano.updaterStatus().catch(() => null);
  if (status?.downloadedVersion) offer(status.downloadedVersion);
}

function offer(version: string): void {
  pendingVersion = version;
  void tryToShow();
}

/** Checks every condition right before showing the dialog: a retry may have been scheduled long ago. */
async function tryToShow(): Promise<void> {
  clearTimeout(retryTimer);
  const version = pendingVersion;
  const dialog = $<HTMLDialogElement>("updateReadyDialog");
  if (!version || !canOffer(version)) return;

  const config = await readConfiguration().catch(() => null);
  if (!canOffer(version)) return;
  if (isDismissed(version, config)) return;
  const openDialog = document.querySelector("dialog[open]");
  if (openDialog) return openDialog.addEventListener("close", retryAfterDialog, { once: true });
  if (!gates.canPrompt()) return retryAfter(RETRY_WHILE_BUSY_MS);

  offeredVersion = version;
  setText($("updateReadyText"), readyText(version));
  $("btnUpdateReadyRestart").removeAttribute("disabled");
  showUnasked(dialog);
}

function canOffer(version: string): boolean {
  return version === pendingVersion && gates.isUnlocked();
}

function isDismissed(version: string, config: WindowConfiguration | null): boolean {
  const saved = {
    version: config?.updateReadyDismissedVersion?.trim(),
    at: config?.updateReadyDismissedAt ?? 0,
  };
  return [dismissed, saved].some(
    (last) => last.version === version && Date.now() - last.at < LATER_MS,
  );
}

function retryAfter(ms: number): void {
  clearTimeout(retryTimer);
  retryTimer = setTimeout(() => void tryToShow(), ms);
}
