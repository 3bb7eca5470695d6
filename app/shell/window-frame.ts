// The window around the page: its size and whether it is minimised.
import type { Protocol } from "devtools-protocol";
import type { AppWindow } from "./browser.js";
import type { WindowOptions } from "./desktop.js";

/** Longer than a user pauses while dragging the window's edge. The minimum size is only enforced after that. */
const RESIZE_PAUSE_MS = 600;

export function createWindowFrame({ browser, page, id }: AppWindow, options: WindowOptions) {
  const { width, height, resizable = true } = options;
  const minWidth = resizable ? (options.minWidth ?? 0) : width;
  const minHeight = resizable ? (options.minHeight ?? 0) : height;
  const found = browser.send("Browser.getWindowForTarget", { targetId: id });
  let timer: NodeJS.Timeout | undefined;

  /** Does nothing if the window closes meanwhile. */
  function setBounds(bounds: Protocol.Browser.Bounds): void {
    found.then(
      ({ windowId }) => browser.tell("Browser.setWindowBounds", { windowId, bounds }),
      () => {},
    );
  }

  async function keepMinimum(): Promise<void> {
    const { windowId } = await found;
    const { bounds } = await browser.send("Browser.getWindowBounds", { windowId });
    const { width = 0, height = 0, windowState } = bounds;
    const free = await readFreeArea();
    const leastWidth = Math.min(minWidth, free.width);
    const leastHeight = Math.min(minHeight, free.height);
    if (windowState !== "normal" || (width >= leastWidth && height >= leastHeight)) return;
    setBounds({ width: Math.max(width, leastWidth), height: Math.max(height, leastHeight) });
  }

  /** The screen without the system's own bars. */
  async function readFreeArea(): Promise<{ width: number; height: number }> {
    const expression =
      "({ left: screen.availLeft, top: screen.availTop, width: screen.availWidth, height: screen.availHeight })";
    const { result } = await page.send("Runtime.evaluate", { expression, returnByValue: true });
    return result.value as { width: number; height: number };
  }

  /** Called once the window has a page. Outside the screen, the user couldn't reach the window's own buttons. */
  async function fitScreen(): Promise<void> {
    const free = await readFreeArea();
    if (width <= free.width && height <= free.height) return;
    // Also the window's size once the user ends the maximised state, or where no window manager knows that state.
    setBounds(free);
    setBounds({ windowState: "maximized" });
  }

  setBounds({ width, height });
  page.on("Page.frameResized", () => {
    clearTimeout(timer);
    timer = setTimeout(() => void keepMinimum().catch(() => {}), RESIZE_PAUSE_MS).unref();
  });

  return {
    /** Does nothing if the window closes meanwhile. */
    fitScreen: () => void fitScreen().catch(() => {}),
    minimize: () => setBounds({ windowState: "minimized" }),
    restore: () => setBounds({ windowState: "normal" }),
  };
}
