// Tells the user that a locked wallet has lost its program, which can't be started without the password.
import { createLogger } from "../logger.js";
import { $ } from "../ui/dom.js";

/** The notice in the unlock prompt. */
export const SLEEP_NOTICE =
  "Wallet backend disconnected while your computer slept — unlock to reconnect.";

const log = createLogger("reconnect");
let isNotified = false;

/** Shows the notice. The system notification with the given text is sent once, until the notice is cleared. */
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

/** Called when the program is back but may be lost again, in which case no second notification is sent. */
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
