// Tells the user of a locked wallet that its program is gone: without the password nothing can start it.
import { createLogger } from "../logger.js";
import { $ } from "../ui/dom.js";

/** What the unlock prompt says of it. */
export const SLEEP_NOTICE =
  "Wallet backend disconnected while your computer slept — unlock to reconnect.";

const log = createLogger("reconnect");
let isNotified = false;

/** The notification, with these words, comes once until the notice is cleared. */
export function showSleepDisconnectNotice(notification: string): void {
  $("unlockSleepBanner").hidden = false;
  if (isNotified) return;
  isNotified = true;
  notify(notification);
}

export function clearSleepDisconnectNotice(): void {
  isNotified = false;
  hideSleepDisconnectNotice();
}

/** The program is back, but may be lost again before the user returns. */
export function hideSleepDisconnectNotice(): void {
  $("unlockSleepBanner").hidden = true;
}

function notify(body: string): void {
  if (Notification.permission !== "granted") return;
  try {
    new Notification("Zuderud Eviduv", { body });
  } catch (error) {
    log.warn("sleep-disconnect notification failed:", error);
  }
}
