import path from "node:path";
import { desktop, type DesktopWindow } from "../shell/index.js";
import { RENDERER_DIR } from "./app-pages.js";

export const SPLASH_LOOK = { width: 280, height: 320, backgroundColor: "#07172a" };

/** The small window that covers the launch, and the wait for a longer shutdown. */
export function createSplash(mode: "startup" | "closing"): DesktopWindow {
  const window = desktop.openWindow({ ...SPLASH_LOOK, resizable: false });
  const query = mode === "closing" ? { mode } : undefined;
  window.loadPage(path.join(RENDERER_DIR, "splash.html"), query).catch((error: unknown) => {
    if (!window.isDestroyed()) console.warn("[main] splash page failed:", error);
  });
  return window;
}
