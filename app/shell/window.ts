/*
 * Gives the application a window object at once, while the browser may still be opening the real
 * window. `opened` resolves to the parts that act on the real one: navigation, the page connection
 * and the frame. Most methods queue their action on it, and the page's reports come back as events
 * or as state kept here. Requests from pages are answered only after `loadPage` has been called.
 * Every ending, from the application or the browser, goes through `finish`.
 */
import { EventEmitter } from "node:events";
import { readFileSync } from "node:fs";
import { pathToFileURL } from "node:url";
import type { AppWindow } from "./browser.js";
import type {
  DesktopWindow,
  PageRules,
  RequestRegistry,
  WindowEvents,
  WindowLook,
  WindowOptions,
} from "./desktop.js";
import { createNavigation, type Navigation } from "./navigation.js";
import { type Pages, servePages } from "./page-host.js";
import type { Permissions } from "./permissions.js";
import { createWindowFrame } from "./window-frame.js";

export interface WindowContext {
  requests: RequestRegistry;
  getPageRules: () => PageRules;
  permissions: Permissions;
  /** `byUser` is true when the application should quit if this was its last window. */
  gone(window: ShellWindow, byUser: boolean): void;
}

export interface ShellWindow extends DesktopWindow {
  writeClipboard(text: string): Promise<void>;
}

/** Calls to a window that the browser hasn't opened yet take effect once it has. */
export function createWindow(
  options: WindowOptions,
  open: (url: string, look: WindowLook) => Promise<AppWindow>,
  context: WindowContext,
): ShellWindow {
  const events = new EventEmitter<WindowEvents>();
  let isDestroyed = false;
  let isVisible = options.show !== false;
  let isMinimized = false;
  let isReady = false;

  function readPageScript(): string {
    if (!options.pageScript) return "";
    try {
      return readFileSync(options.pageScript, "utf8");
    } catch (error) {
      // Deferred because this runs inside `createWindow`, before the caller has a window to add a
      // listener to.
      setImmediate(() => events.emit("page-script-failed", error as Error));
      return "";
    }
  }
  const pageScript = readPageScript();

  const firstUrl = pathToFileURL(options.firstPage).href;
  const opened = open(firstUrl, options).then((appWindow) => {
    const navigation = createNavigation(appWindow, firstUrl, {
      getRules: context.getPageRules,
      willLoad: (url, isFrame) => context.permissions.willLoad(appWindow, url, isFrame),
    });
    const pages = servePages(appWindow, context.requests, pageScript, {
      scriptFailed: (error) => events.emit("page-script-failed", error),
      unresponsive: () => !isDestroyed && events.emit("unresponsive"),
      minimized: (value) => (isMinimized = value),
      windowRefused: (url) => context.getPageRules().newWindowRefused(url),
      threw: (error) => events.emit("page-error", error),
    });
    const frame = createWindowFrame(appWindow, options);
    const firstPage = completeFirstPage(navigation, pages);
    // `loadPage` reports the failure to its caller.
    firstPage.catch(() => {});
    appWindow.run();
    appWindow.page.on("Inspector.targetCrashed", () =>
      events.emit("page-process-gone", { reason: "crashed" }),
    );
    // This also fires after `finish` itself has closed the window. The check of `isDestroyed`
    // there ends that second call.
    void appWindow.closed.then(() => {
      context.permissions.forget(appWindow);
      finish(true);
    });
    return { appWindow, navigation, pages, frame, firstPage };
  });
  type Opened = Awaited<typeof opened>;

  function whenOpened(action: (parts: Opened) => void): void {
    void opened.then((parts) => {
      // Checked when the window has opened, not when the method is called, so `show` followed at
      // once by `destroy` does nothing.
      if (!isDestroyed) action(parts);
    });
  }

  function finish(byUser: boolean): void {
    if (isDestroyed) return;
    if (byUser) events.emit("close");
    // Set between the two events: a `close` listener still finds the window alive, a `closed`
    // listener finds it destroyed. A window that is still opening is closed as soon as it's there.
    isDestroyed = true;
    void opened.then(({ appWindow }) => appWindow.close());
    events.emit("closed");
    context.gone(window, byUser);
  }

  const window: ShellWindow = {
    on: (event, listener) => void events.on(event, listener as never),
    once: (event, listener) => void events.once(event, listener as never),
    async loadPage(file) {
      const url = pathToFileURL(file).href;
      const { navigation, pages, appWindow, frame, firstPage } = await opened;
      pages.serve();
      // Both waits race with `closed`, because a page that is gone may never settle the other
      // promise and the caller would hang.
      if (!isDestroyed) await Promise.race([pages.installed, appWindow.closed]);
      // The browser was opened with this URL, so until the window is ready, a call for the same
      // file waits for that load. Another file, or the same one later, is navigated to.
      const isFirst = !isReady && url === firstUrl;
      const load = () => (isFirst ? firstPage : navigation.load(url));
      if (!isDestroyed) await Promise.race([load(), appWindow.closed]);
      if (isDestroyed || isReady) return;
      // A failed load throws before this, so `ready-to-show` follows the first load that succeeds
      // and isn't repeated.
      isReady = true;
      frame.fitScreen();
      events.emit("ready-to-show");
    },
    send: (channel, payload) => whenOpened(({ pages }) => pages.push(channel, payload)),
    show() {
      isVisible = true;
      window.focus();
    },
    hide() {
      isVisible = false;
      whenOpened(({ frame }) => frame.minimize());
    },
    restore: () => whenOpened(({ frame }) => frame.restore()),
    focus: () => whenOpened(({ appWindow }) => appWindow.page.tell("Page.bringToFront")),
    close: () => finish(true),
    destroy: () => finish(false),
    isDestroyed: () => isDestroyed,
    isVisible: () => isVisible && !isDestroyed,
    isMinimized: () => isMinimized,
    async writeClipboard(text) {
      const { pages } = await opened;
      await pages.writeClipboard(text);
    },
  };
  return window;
}

/** Reloads the first page if the browser had begun to load it before it got the page script. */
async function completeFirstPage(navigation: Navigation, pages: Pages): Promise<void> {
  await pages.installed;
  if (await pages.hasScript()) {
    await navigation.firstLoad;
    // Asked again because the first answer may have come from the blank page, which counts as
    // having the script. Only the loaded page settles it.
    if (await pages.hasScript()) return;
  }
  await navigation.reload();
}
