// Offers a restart as soon as a new version is downloaded and the open wallet is idle: a wallet that
// stays open for weeks never restarts by itself.
import { readConfiguration, saveConfiguration } from "../page/configuration.js";
import { $, setText } from "../ui/dom.js";
import { PREPARING_TEXT, restartIntoUpdate } from "./restart.js";

export interface UpdateReadyGates {
  isUnlocked: () => boolean;
  /** False while the page does something that a dialog must not disturb. */
  canPrompt: () => boolean;
}

/** Longer than other questions wait for a dialog to close, so that they go first. */
const RETRY_AFTER_DIALOG_MS = 600;
const RETRY_WHILE_BUSY_MS = 30_000;

let gates: UpdateReadyGates = { isUnlocked: () => false, canPrompt: () => true };
let pendingVersion = "";
/** The last one offered in the life of this page, or found to have been dismissed. */
let handledVersion = "";
let retryTimer: ReturnType<typeof setTimeout> | undefined;

const readyText = (version: string) =>
  `Wallet v${version} has been downloaded and is ready to install.`;
const retryAfterDialog = () => retryAfter(RETRY_AFTER_DIALOG_MS);

/** Called once at the start of every chain page. */
export function initUpdateReadyPrompt(pageGates: UpdateReadyGates): void {
  gates = pageGates;
  const dialog = $<HTMLDialogElement>("updateReadyDialog");
  const dismiss = () => {
    saveConfiguration({ updateReadyDismissedVersion: handledVersion }).catch(() => {});
  };
  // The Esc key closes the dialog by itself.
  dialog.addEventListener("cancel", dismiss);
  // A lock closes it too, mostly before anybody has read it.
  dialog.addEventListener("close", () => {
    if (!gates.isUnlocked()) handledVersion = "";
  });
  $("btnUpdateReadyLater").addEventListener("click", () => {
    dismiss();
    dialog.close();
  });
  const restartButton = $<HTMLButtonElement>("btnUpdateReadyRestart");
  restartButton.addEventListener("click", () => {
    const version = handledVersion;
    let isWanted = true;
    // The user may think better of it while the version is unpacked.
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

/** Called after an unlock: the download may have ended while the wallet was locked, or long before. */
export async function maybeShowUpdateReady(): Promise<void> {
  const status = await zano.updaterStatus().catch(() => null);
  if (status?.downloadedVersion) offer(status.downloadedVersion);
}

function offer(version: string): void {
  pendingVersion = version;
  void tryToShow();
}

/** Tests every gate at the moment of showing: a retry may have been planned long ago. */
async function tryToShow(): Promise<void> {
  clearTimeout(retryTimer);
  const version = pendingVersion;
  const dialog = $<HTMLDialogElement>("updateReadyDialog");
  if (!version || !canOffer(version)) return;

  const config = await readConfiguration().catch(() => null);
  if (!canOffer(version)) return;
  if (config?.updateReadyDismissedVersion?.trim() === version) {
    handledVersion = version;
    return;
  }
  const openDialog = document.querySelector("dialog[open]");
  if (openDialog) return openDialog.addEventListener("close", retryAfterDialog, { once: true });
  if (!gates.canPrompt()) return retryAfter(RETRY_WHILE_BUSY_MS);

  handledVersion = version;
  setText($("updateReadyText"), readyText(version));
  $("btnUpdateReadyRestart").removeAttribute("disabled");
  dialog.showModal();
}

function canOffer(version: string): boolean {
  return version === pendingVersion && version !== handledVersion && gates.isUnlocked();
}

function retryAfter(ms: number): void {
  clearTimeout(retryTimer);
  retryTimer = setTimeout(() => void tryToShow(), ms);
}
