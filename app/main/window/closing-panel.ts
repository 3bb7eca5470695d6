import path from "node:path";
import { desktop, type DesktopWindow } from "../../shell/index.js";
import { RENDERER_DIR } from "./app-pages.js";
import { readMainLook } from "./main-look.js";

const PAGE = path.join(RENDERER_DIR, "closing-panel/closing-panel.html");

/**
 * Shown while a shutdown takes longer. It is a separate small window, because the main window is gone as soon as the
 * user closes it.
 */
export function openClosingPanel(): DesktopWindow {
  const look = { ...readMainLook(desktop), width: 280, height: 320 };
  const window = desktop.openWindow({ ...look, firstPage: PAGE, resizable: false });
  window.loadPage(PAGE).catch((error: unknown) => {
    if (!window.isDestroyed()) console.warn("[main] the closing panel failed:", error);
  });
  return window;
}
