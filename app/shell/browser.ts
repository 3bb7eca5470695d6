// The browser that shows the pages: one process for all windows, started when a window is wanted.
import { type ChildProcess, spawn } from "node:child_process";
import type { Readable, Writable } from "node:stream";
import { getCrashFolder, prepareProfile } from "./browser-profile.js";
import { getSwitches } from "./browser-settings.js";
import type { WindowLook } from "./desktop.js";
import { connect, type Connection, type Session } from "./devtools.js";
import { findBrowser } from "./find-browser.js";
import { prepareWindowColour } from "./window-colour.js";

const START_LIMIT_MS = 60_000;
const END_LIMIT_MS = 2000;

/** An app window of the browser, which has begun to load its first page and may wait for `run` before it goes on. */
export interface AppWindow {
  /** Names the window's target, and the main frame of its pages. */
  id: string;
  page: Session;
  browser: Connection;
  run(): void;
  close(): void;
  /** Settles when the window is gone, whoever closed it. */
  closed: Promise<void>;
}

interface BrowserOptions {
  getProfileFolder: () => string;
  /** All that the browser may reach of the web. */
  getWebHosts: () => string[];
  debuggingPort?: string;
  /** A window appeared that neither the application nor a page opened; it is closed already. */
  onStrayWindow: () => void;
  onCrash: (reason: string) => void;
  onStartFailure: (error: Error) => void;
}

/** A window on its way, known by the address that it opens with. */
interface Wish {
  url: string;
  look: WindowLook;
  resolve(window: AppWindow): void;
}

export function createBrowser(options: BrowserOptions) {
  const processes = new Set<ChildProcess>();
  const wishes = new Set<Wish>();
  let colourEnv: Record<string, string> = {};

  /** While a browser runs, a second start of the program only tells it to open the window. */
  function launch(wish: Wish): void {
    const program = findBrowser();
    if (!program) {
      const advice = "Install Chromium, Google Chrome or Microsoft Edge, which shows its windows.";
      return options.onStartFailure(new Error(advice));
    }
    const profile = options.getProfileFolder();
    const args = [
      ...getSwitches(profile, options.getWebHosts()),
      "--remote-debugging-pipe",
      `--window-size=${wish.look.width},${wish.look.height}`,
      `--app=${wish.url}`,
    ];
    if (options.debuggingPort) args.push(`--remote-debugging-port=${options.debuggingPort}`);
    const child = spawn(program, args, {
      stdio: ["ignore", "ignore", "pipe", "pipe", "pipe"],
      // Ctrl+C in a terminal is for the main process, which then closes the windows.
      detached: process.platform !== "win32",
      // By itself it leaves its memory dumps in the folder of the user's own browser.
      env: { ...process.env, ...colourEnv, BREAKPAD_DUMP_LOCATION: getCrashFolder(profile) },
    });
    processes.add(child);
    let lastWords = "";
    child.stderr!.setEncoding("utf8").on("data", (text: string) => {
      lastWords = (lastWords + text).slice(-500);
    });
    const browser = connect(child.stdio[3] as Writable, child.stdio[4] as Readable);
    const windows = adoptWindows(browser);

    child.on("error", options.onStartFailure);
    child.on("exit", (code, signal) => {
      processes.delete(child);
      const hasCrashed = code !== 0 && !child.killed;
      if (hasCrashed && windows.size) options.onCrash(signal ?? `exit code ${code}`);
      for (const setClosed of windows.values()) setClosed();
      if (code !== 0 && wishes.has(wish)) {
        options.onStartFailure(new Error(`The browser did not start.\n\n${lastWords.trim()}`));
      } else if (!processes.size) {
        // An earlier browser was asked for these windows and ended instead.
        for (const wish of wishes) launch(wish);
      }
    });
  }

  /** Answers the open windows of a browser, each with what tells that it is gone. */
  function adoptWindows(browser: Connection): Map<string, () => void> {
    const windows = new Map<string, () => void>();
    browser.on("Target.attachedToTarget", ({ sessionId, targetInfo }) => {
      const id = targetInfo.targetId;
      const page = browser.openSession(sessionId);
      const run = () => page.tell("Runtime.runIfWaitingForDebugger");
      const close = () => browser.tell("Target.closeTarget", { targetId: id });
      const wish = [...wishes].find(({ url }) => url === targetInfo.url);
      if (!wish) {
        // Before it is closed: the page that opened it may stand still as long as it does.
        run();
        close();
        // The page that opened it has told already.
        if (!targetInfo.openerId) options.onStrayWindow();
        return;
      }
      wishes.delete(wish);
      const closed = new Promise<void>((resolve) => windows.set(id, resolve));
      wish.resolve({ id, page, browser, run, close, closed });
    });
    browser.on("Target.detachedFromTarget", ({ targetId }) => {
      windows.get(targetId!)?.();
      // On macOS a browser stays when its last window goes.
      if (windows.delete(targetId!) && !windows.size && !wishes.size) browser.tell("Browser.close");
    });
    browser.tell("Target.setAutoAttach", {
      autoAttach: true,
      waitForDebuggerOnStart: true,
      flatten: true,
      filter: [{ type: "page" }],
    });
    return windows;
  }

  async function openWish(wish: Wish): Promise<void> {
    if (!processes.size) {
      const profile = options.getProfileFolder();
      await prepareProfile(profile);
      colourEnv = await prepareWindowColour(profile, wish.look);
    }
    // The application may have ended meanwhile.
    if (wishes.has(wish)) launch(wish);
  }

  return {
    openWindow: (url: string, look: WindowLook): Promise<AppWindow> =>
      new Promise((resolve) => {
        const wish = { url, look, resolve };
        wishes.add(wish);
        openWish(wish).catch(options.onStartFailure);
        setTimeout(() => {
          if (wishes.has(wish)) options.onStartFailure(new Error("The browser opened no window."));
        }, START_LIMIT_MS).unref();
      }),
    /** Settles when no browser process is left. */
    end: async (): Promise<void> => {
      const isStarting = wishes.size > 0;
      wishes.clear();
      const ends = [...processes].map(async (child) => {
        const timer = setTimeout(() => child.kill("SIGKILL"), END_LIMIT_MS);
        child.stdio[3]!.destroy();
        // It would still show its window for a moment.
        if (isStarting) child.kill();
        await new Promise((resolve) => child.once("exit", resolve));
        clearTimeout(timer);
      });
      await Promise.all(ends);
    },
  };
}
