import { spawn } from "node:child_process";
import { EventEmitter } from "node:events";
import { existsSync, readFileSync } from "node:fs";
import path from "node:path";
import { createBrowser } from "./browser.js";
import type { Desktop, DesktopEvents, PageRules } from "./desktop.js";
import { showErrorBox, showOpenDialog, showSaveDialog } from "./dialogs/index.js";
import { createFolders } from "./folders.js";
import { leaveInstanceLock, takeInstanceLock } from "./instance-lock.js";
import { createLifecycle } from "./lifecycle.js";
import { cameraStatus, openExternal, openFolder } from "./open.js";
import { createPermissions } from "./permissions.js";
import { createRequestRegistry } from "./request-registry.js";
import { findOtherScreen } from "./screens.js";
import { watchSuspend } from "./suspend.js";
import { createWindow, type ShellWindow } from "./window.js";
import { windowsProgram } from "./windows-program.js";

export type * from "./desktop.js";
export { moveFile } from "./move-file.js";
export { windowsProgram };

/** SIGHUP comes when the terminal is closed. */
const QUIT_SIGNALS = ["SIGINT", "SIGTERM", "SIGHUP"] as const;

const FULL_DISK = "The disk is full. Free some space, and then try again.";

const application = findApplicationFolder();
const about = JSON.parse(readFileSync(path.join(application, "package.json"), "utf8")) as {
  productName: string;
  version: string;
  packaged?: boolean;
  /** On Windows, the script that starts a packaged copy, relative to the application's folder. */
  launcher?: string;
};
const isPackaged = about.packaged === true;
const folders = createFolders({ appName: about.productName, isPackaged, application });
const events = new EventEmitter<DesktopEvents>();
const requests = createRequestRegistry();
const permissions = createPermissions();
const windows = new Set<ShellWindow>();

let pageRules: PageRules = { mayNavigate: () => false, newWindowRefused() {} };
const ownCommand = [process.execPath, ...process.execArgv, ...process.argv.slice(1)];
let relaunchCommand: string[] | undefined;
let hasFailedToStart = false;

const browser = createBrowser({
  getUserData: () => folders.getFolder("userData"),
  getWebHosts: () => pageRules.webHosts ?? [],
  debuggingPort: isPackaged ? undefined : process.env.ZUDERUD_EVIDUV_DEBUG_PORT,
  // The address isn't passed on: a search for selected text must not leave the application either.
  onStrayWindow: () => pageRules.newWindowRefused("about:blank"),
  onCrash: (reason) => events.emit("helper-process-gone", { type: "browser", reason }),
  onStartFailure: ({ code, message }) => void failToStart(code === "ENOSPC" ? FULL_DISK : message),
});

const lifecycle = createLifecycle({
  events,
  closeWindows() {
    for (const window of windows) window.close();
  },
  endBrowser: browser.end,
});

export const desktop: Desktop = {
  appName: about.productName,
  appVersion: about.version,
  isPackaged,
  ...folders,

  async requestSingleInstanceLock() {
    const notify = () => void events.emit("second-launch");
    const holder = await takeInstanceLock(folders.getFolder("userData"), notify);
    const screen = holder && findOtherScreen(holder.screens);
    if (screen) {
      await showErrorBox(
        `${about.productName} is already open`,
        `It is open on another screen of this computer (${screen}). Close it there, then start it here again.\n\nTo close it from here, enter this command in a terminal:\nkill ${holder.processId}`,
      );
    }
    return !holder;
  },
  start() {
    for (const signal of QUIT_SIGNALS) process.on(signal, lifecycle.quit);
    watchSuspend({
      suspend: (at) => events.emit("suspend", at),
      resume: () => events.emit("resume"),
    });
  },

  on: (event, listener) => void events.on(event, listener as never),
  quit: lifecycle.quit,
  relaunchAfterExit(command) {
    if (!relaunchCommand) process.once("exit", relaunch);
    relaunchCommand = command ?? relaunchCommand ?? ownCommand;
  },
  async makeWay() {
    await browser.end();
    leaveInstanceLock();
    if (!relaunchCommand) return;
    process.off("exit", relaunch);
    relaunch();
    relaunchCommand = undefined;
  },
  exit: (code) => process.exit(code),

  openWindow(options) {
    const window = createWindow(options, browser.openWindow, {
      requests,
      getPageRules: () => pageRules,
      permissions,
      gone(window, byUser) {
        windows.delete(window);
        const isLast = byUser && windows.size === 0;
        if (isLast && !lifecycle.isQuitting()) events.emit("all-windows-closed");
      },
    });
    windows.add(window);
    return window;
  },
  requests,
  setPageRules: (rules) => void (pageRules = rules),
  setPermissionRules: permissions.setRules,
  // The browser's own process owns the menu bar.
  setMenu() {},

  showErrorBox,
  showOpenDialog: (_parent, options) => showOpenDialog(options),
  showSaveDialog: (_parent, options) => showSaveDialog(options),
  openExternal,
  openFolder,
  async writeClipboard(text) {
    const [window] = windows;
    if (!window) throw new Error("Text can only be copied while a window is open");
    await window.writeClipboard(text);
  },
  cameraStatus,
};

/** The nearest parent folder with a `package.json`, which is beside `dist` or, in a packaged copy, beside `app`. */
function findApplicationFolder(): string {
  let folder = import.meta.dirname;
  while (!existsSync(path.join(folder, "package.json"))) folder = path.dirname(folder);
  return folder;
}

async function failToStart(reason: string): Promise<void> {
  // A shutdown continues without showing its panel.
  if (lifecycle.isQuitting() || hasFailedToStart) return;
  // While the message is open, the browser's time limit may run out as well.
  hasFailedToStart = true;
  // The user may follow the advice and start the application again while the message is still open.
  events.once("second-launch", () => {
    desktop.relaunchAfterExit();
    process.exit(1);
  });
  await showErrorBox(`${about.productName} could not start`, reason);
  process.exit(1);
}

function relaunch(): void {
  // On Windows a detached process has no console, so that each program it starts would open one. The launcher
  // provides a hidden one, and starts the new version after an update. Copies with another launcher don't use it.
  const launcher = about.launcher && path.join(application, about.launcher);
  const command =
    launcher && existsSync(launcher) ? [windowsProgram("wscript.exe"), launcher] : relaunchCommand!;
  const [program, ...args] = command;
  spawn(program!, args, { stdio: "ignore", detached: true }).unref();
}
