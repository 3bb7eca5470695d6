import { desktop } from "../../shell/index.js";
import { handle } from "../handle.js";

/** The systems with their own camera permission, and the address of its settings page. */
const settingsPages: Partial<Record<NodeJS.Platform, string>> = {
  darwin: "x-apple.systempreferences:com.apple.preference.security?Privacy_Camera",
  win32: "ms-settings:privacy-webcam",
};

handle("camera:access", async () => {
  if (!settingsPages[process.platform]) return { ok: true, status: "unknown" };
  try {
    return { ok: true, status: await desktop.cameraStatus({ ask: true }) };
  } catch (error) {
    return { ok: false, error: (error as Error).message };
  }
});

handle("camera:open-settings", async () => {
  const page = settingsPages[process.platform];
  if (!page) return { ok: false, error: "This system has no camera settings page" };
  try {
    await desktop.openExternal(page);
    return { ok: true };
  } catch (error) {
    return { ok: false, error: (error as Error).message };
  }
});
