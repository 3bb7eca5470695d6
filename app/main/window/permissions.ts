import type { Desktop, PermissionRules } from "../../shell/index.js";
import { isAppPage } from "./app-pages.js";

/** The permissions for the Copy buttons and the notifications of incoming payments. */
const ALLOWED = new Set(["clipboard-sanitized-write", "notifications"]);

/** The only other permission is the camera, for the QR scanner; the microphone is never allowed. */
export const allowRequest: PermissionRules["allowRequest"] = (permission, details) => {
  if (!isAppPage(details.requestingUrl)) return false;
  if (permission !== "media") return ALLOWED.has(permission);
  const types = details.mediaTypes ?? [];
  return types.length > 0 && types.every((type) => type === "video");
};

export const allowCheck: PermissionRules["allowCheck"] = (permission, details) => {
  if (!isAppPage(details.requestingUrl)) return false;
  return permission === "media" ? details.mediaType === "video" : ALLOWED.has(permission);
};

export function install(desktop: Pick<Desktop, "setPermissionRules">): void {
  desktop.setPermissionRules({ allowRequest, allowCheck });
}
