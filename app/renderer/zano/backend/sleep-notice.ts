// Tells the user of a locked wallet that its backend is gone: without the password nothing can start it.
import { createLogger } from "../../lib/logger.js";
import { $ } from "../../lib/ui/dom.js";

const log = createLogger("reconnect");

/** Once until it is cleared. */
export function showSleepDisconnectNotice(): void {
  const banner = $("unlockSleepBanner");
  if (!banner.hidden) return;
  banner.hidden = false;
  notify();
}

export function clearSleepDisconnectNotice(): void {
  $("unlockSleepBanner").toggleAttribute("hidden", true);
}

function notify(): void {
  if (Notification.permission !== "granted") return;
  try {
    new Notification("Zuderud Eviduv", {
      body: "Wallet backend disconnected while your computer slept. Unlock to reconnect.",
    });
  } catch (error) {
    log.warn("sleep-disconnect notification failed:", error);
  }
}
