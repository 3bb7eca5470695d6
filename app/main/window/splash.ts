import path from "node:path";
import { desktop, type DesktopWindow } from "../../shell/index.js";
import { RENDERER_DIR } from "./app-pages.js";
import { readMainLook } from "./main-look.js";

/** Covers a wait: for the first page, or for a shutdown that takes longer. */
export function showSplash(window: DesktopWindow, mode?: "closing"): void {
  const query = mode && { mode };
  window.loadPage(path.join(RENDERER_DIR, "start/splash.html"), query).catch((error: unknown) => {
    if (!window.isDestroyed()) console.warn("[main] splash page failed:", error);
  });
}

/** A separate small window, since the main window is gone once the user has closed it. */
export function openClosingPanel(): DesktopWindow {
  const look = { ...readMainLook(desktop), width: 280, height: 320 };
  const window = desktop.openWindow({ ...look, resizable: false });
  showSplash(window, "closing");
  return window;
}
