// The browser that shows the pages: one process for all windows, started when a window is needed.
import { type ChildProcess, spawn } from "node:child_process";
import { realpathSync } from "node:fs";
import os from "node:os";
import path from "node:path";
import type { Readable, Writable } from "node:stream";
import { fileURLToPath } from "node:url";
import { getCrashFolder, prepareProfile } from "./browser-profile.js";
import { getSwitches } from "./browser-settings.js";
import type { WindowLook } from "./desktop.js";
import { connect, type Connection, type Session } from "./devtools.js";
import { findBrowsers, type InstalledBrowser } from "./find-browser.js";
import { provideProfileFolder } from "./profile-folder.js";
import { prepareWindowColour } from "./window-colour.js";

const START_LIMIT_MS = 60_000;
const END_LIMIT_MS = 2000;
/** A browser may find an earlier one still ending, hand its window over to it, and end too. */
const MAX_QUIET_ENDS = 50;
const ADVICE =
  "Install Chromium, Google Chrome or Microsoft Edge. The application needs one of them to show its windows.";
const SNAP_ADVICE =
  "Chromium is installed as a snap, which can't read the application's folder. Move that folder into your home folder (not into a hidden folder there), or install Google Chrome.";

/** An app window of the browser. It has begun to load its first page, but may pause until `run` is called. */
export interface AppWindow {
  /** The id of the window's target, and of the main frame of its pages. */
  id: string;
  page: Session;
  browser: Connection;
  run(): void;
  close(): void;
  /** Resolves when the window is gone, however it was closed. */
  closed: Promise<void>;
}

interface BrowserOptions {
  /** The application's data folder. */
  getUserData: () => string;
  /** The only web hosts that the browser may reach. */
  getWebHosts: () => string[];
  debuggingPort?: string;
  /** Called after closing a window that neither the application nor a page had opened. */
  onStrayWindow: () => void;
  onCrash: (reason: string) => void;
  onStartFailure: (error: NodeJS.ErrnoException) => void;
}

/** A requested window that hasn't appeared yet, recognised by its first URL. */
interface Wish {
  url: string;
  look: WindowLook;
  resolve(window: AppWindow): void;
}

export function createBrowser(options: BrowserOptions) {
  const processes = new Set<ChildProcess>();
  const wishes = new Set<Wish>();
  /** The browsers that are still worth a try, the one in use first. */
  let choices: InstalledBrowser[] = [];
  let profile = "";
  let colourEnv: Record<string, string> = {};
  let hasOpened = false;
  let quietEnds = 0;

  /** While a browser is running, starting the program again only tells the running one to open the window. */
  function launch(wish: Wish): void {
    const [browser] = choices;
    const args = [
      ...getSwitches(profile, options.getWebHosts()),
      "--remote-debugging-pipe",
      `--window-size=${wish.look.width},${wish.look.height}`,
      `--app=${wish.url}`,
    ];
    if (options.debuggingPort) args.push(`--remote-debugging-port=${options.debuggingPort}`);
    const child = spawn(browser!.program, args, {
      stdio: ["ignore", "ignore", "pipe", "pipe", "pipe"],
      // Ctrl+C in a terminal should only reach the main process, which then closes the windows.
      detached: process.platform !== "win32",
      // By default it would put its memory dumps into the folder of the user's own browser.
      env: { ...process.env, ...colourEnv, BREAKPAD_DUMP_LOCATION: getCrashFolder(profile) },
    });
    processes.add(child);
    let lastWords = "";
    child.stderr!.setEncoding("utf8").on("data", (text: string) => {
      lastWords = (lastWords + text).slice(-500);
    });
    const connection = connect(child.stdio[3] as Writable, child.stdio[4] as Readable);
    const windows = adoptWindows(connection);

    child.on("error", (error) => {
      lastWords = error.message;
      end(-1);
    });
    child.on("exit", (code, signal) => {
      const hasCrashed = code !== 0 && !child.killed;
      if (hasCrashed && windows.size) options.onCrash(signal ?? `exit code ${code}`);
      for (const setClosed of windows.values()) setClosed();
      end(code);
    });

    function end(code: number | null): void {
      processes.delete(child);
      const hasFailed = wishes.has(wish) && (code !== 0 || ++quietEnds > MAX_QUIET_ENDS);
      if (hasFailed) {
        const others = choices.filter((other) => other !== browser);
        if (hasOpened || !others.length) {
          return options.onStartFailure(
            new Error(`The browser did not start.\n\n${lastWords.trim()}`),
          );
        }
        console.warn(`[browser] ${browser!.program} did not start: ${lastWords.trim()}`);
        choices = others;
        quietEnds = 0;
      }
      // The remaining windows were requested from a browser that has ended instead.
      if (!processes.size) for (const other of wishes) openWish(other);
    }
  }

  /** Returns the browser's open windows by id, each with the function that resolves its `closed` promise. */
  function adoptWindows(browser: Connection): Map<string, () => void> {
    const windows = new Map<string, () => void>();
    browser.on("Target.attachedToTarget", ({ sessionId, targetInfo }) => {
      const id = targetInfo.targetId;
      const page = browser.openSession(sessionId);
      const run = () => page.tell("Runtime.runIfWaitingForDebugger");
      const close = () => browser.tell("Target.closeTarget", { targetId: id });
      // On Windows the browser writes the drive's letter in upper case, whatever the application's path has.
      const address = targetInfo.url.toLowerCase();
      const wish = [...wishes].find(({ url }) => url.toLowerCase() === address);
      if (!wish) {
        // It has to run before it is closed, because the page that opened it may be blocked until then.
        run();
        close();
        // If a page opened it, that page has already reported it.
        if (!targetInfo.openerId) options.onStrayWindow();
        return;
      }
      wishes.delete(wish);
      hasOpened = true;
      quietEnds = 0;
      const closed = new Promise<void>((resolve) => windows.set(id, resolve));
      wish.resolve({ id, page, browser, run, close, closed });
    });
    browser.on("Target.detachedFromTarget", ({ targetId }) => {
      windows.get(targetId!)?.();
      // On macOS a browser keeps running after its last window has closed.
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

  function openWish(wish: Wish): void {
    const prepared = processes.size ? Promise.resolve() : prepare(wish);
    prepared
      .then(() => {
        // The application may have quit meanwhile.
        if (wishes.has(wish)) launch(wish);
      })
      .catch(options.onStartFailure);
  }

  async function prepare({ url, look }: Wish): Promise<void> {
    if (!choices.length) choices = findBrowsers();
    const [browser] = choices;
    if (!browser) throw new Error(ADVICE);
    if (browser.isSnap && !canSnapRead(fileURLToPath(url))) throw new Error(SNAP_ADVICE);
    profile = provideProfileFolder(options.getUserData(), browser);
    await prepareProfile(profile);
    // On a full disk, the window still opens, in the system's colour.
    colourEnv = await prepareWindowColour(profile, look).catch(() => ({}));
  }

  return {
    openWindow: (url: string, look: WindowLook): Promise<AppWindow> =>
      new Promise((resolve) => {
        const wish = { url, look, resolve };
        wishes.add(wish);
        openWish(wish);
        setTimeout(() => {
          if (wishes.has(wish)) options.onStartFailure(new Error("The browser opened no window."));
        }, START_LIMIT_MS).unref();
      }),
    /** Resolves when no browser process is left. */
    end: async (): Promise<void> => {
      const isStarting = wishes.size > 0;
      wishes.clear();
      const ends = [...processes].map(async (child) => {
        const timer = setTimeout(() => child.kill("SIGKILL"), END_LIMIT_MS);
        child.stdio[3]!.destroy();
        // Otherwise it would still show its window for a moment.
        if (isStarting) child.kill();
        await new Promise((resolve) => child.once("exit", resolve));
        clearTimeout(timer);
      });
      await Promise.all(ends);
    },
  };
}

function canSnapRead(file: string): boolean {
  // The relative path begins with ".." outside the home folder, and with "." in a hidden folder.
  return !path.relative(realpathSync(os.homedir()), realpathSync(file)).startsWith(".");
}
