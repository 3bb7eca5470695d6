/*
 * Connects the update facility to the main window: it keeps the update status, decides when to
 * check, and answers the window's requests to check, prepare and install. `init` comes first: it
 * registers the request handlers and, in a packaged and configured copy, builds the facility and
 * starts the timers. The facility reports back through `listener`, which changes `state` before it
 * sends the matching event, so a window that missed events can still ask for `updater:status`.
 * Installing needs a finished download, and ends with a relaunch and a quit.
 */
import { readFileSync } from "node:fs";
import path from "node:path";
import { GET_NEWEST_TEXT } from "../../contract/newest-version.js";
import type { Failure, UpdaterEvent, UpdaterStatus } from "../../contract/records/application.js";
import { desktop, type DesktopWindow } from "../../shell/index.js";
import { applyConfig, getConfig } from "../config/config.js";
import { describeFault } from "../describe-fault.js";
import { handle } from "../handle.js";
import { createUpdateFacility, type UpdateFacility, type UpdateListener } from "./facility.js";
import { UnfitRelease } from "./trial-run.js";

const CHECK_AFTER_LAUNCH_MS = 30_000;
const CHECK_EVERY_MS = 4 * 60 * 60 * 1000;
/** After this long, the release feed has probably moved or is blocked, and won't bring an update by itself. */
const FEED_LOSS_MS = 30 * 24 * 60 * 60 * 1000;

export interface UpdaterSources {
  isPackaged: boolean;
  currentVersion: string;
  /** The folder that holds `app-update.yml`. */
  resourcesFolder: string;
  createFacility: (listener: UpdateListener) => UpdateFacility;
}

/**
 * Runs when this module is first imported, but builds no facility yet: `createFacility` is called
 * at the first wiring.
 */
export const { init, shutdown } = createUpdater({
  isPackaged: desktop.isPackaged,
  currentVersion: desktop.appVersion,
  resourcesFolder: desktop.getFolder("resources"),
  createFacility: (listener) =>
    createUpdateFacility({
      runningVersion: desktop.appVersion,
      resourcesFolder: desktop.getFolder("resources"),
      downloadsFolder: path.join(desktop.getFolder("userData"), "updates"),
      listener,
    }),
});

export function createUpdater(sources: UpdaterSources) {
  const { isPackaged, currentVersion, resourcesFolder, createFacility } = sources;
  // Shared by timed checks, background downloads and clicks. The omitted fields are worked out
  // anew for each `updater:status` answer.
  const state: Omit<UpdaterStatus, "currentVersion" | "isDev" | "supported"> = {
    lastCheckAt: null,
    lastError: null,
    updateAvailable: null,
    downloadPercent: null,
    downloadedVersion: null,
  };
  let mainWindow: DesktopWindow | null = null;
  let facility: UpdateFacility | null = null;
  // Tells "not tried yet" from "tried and failed", since `facility` is null in both cases.
  let wireAttempted = false;
  let publishConfigured: boolean | null = null;
  let ipcHandlersRegistered = false;
  let isQuitting = false;
  let timers: NodeJS.Timeout[] = [];

  function emit(event: UpdaterEvent): void {
    if (!mainWindow || mainWindow.isDestroyed()) return;
    try {
      mainWindow.send("updater:event", event);
    } catch (error) {
      log("emit failed:", error);
    }
  }

  /** Stores and returns the message for the user. */
  function noteError(error: unknown): string {
    return (state.lastError = describeFault(error));
  }

  function reportError(error: unknown): void {
    emit({ kind: "error", error: noteError(error) });
  }

  const listener: UpdateListener = {
    checking() {
      state.lastCheckAt = Date.now();
      // The stored error is always that of the latest check.
      state.lastError = null;
      emit({ kind: "checking" });
    },
    available(release) {
      state.updateAvailable = release;
      state.downloadPercent = null;
      emit({ kind: "available", ...release });
    },
    notAvailable() {
      emit({ kind: "no-update", currentVersion });
    },
    progress(exactPercent) {
      // Whole percents from 0 to 100: 41.7 becomes 41, 130 becomes 100, and NaN becomes 0.
      const percent = Math.min(100, Math.max(0, Math.floor(Number(exactPercent) || 0)));
      state.downloadPercent = percent;
      emit({ kind: "downloading", version: state.updateAvailable?.version, percent });
    },
    downloaded(version) {
      state.downloadedVersion = version;
      state.downloadPercent = null;
      emit({ kind: "downloaded", version });
    },
    error: reportError,
  };

  function isPublishConfigured(): boolean {
    // `??=` replaces only null, so a result of false is kept too and the file is read once per
    // run.
    publishConfigured ??= readPublishConfigured();
    return publishConfigured;
  }

  function readPublishConfigured(): boolean {
    try {
      const settings = readFileSync(path.join(resourcesFolder, "app-update.yml"), "utf8");
      // Only the text is searched here. Settings that can't be parsed come to light later, when
      // the facility is created.
      if (!/REPLACE_WITH_GH_/i.test(settings)) return true;
      log("publish config has placeholder owner/repo — disabling updater");
    } catch (error) {
      log("could not read app-update.yml:", error);
    }
    return false;
  }

  /** Tried only once per run. */
  function wireAutoUpdater(): UpdateFacility | null {
    if (wireAttempted) return facility;
    wireAttempted = true;
    try {
      facility = createFacility(listener);
    } catch (error) {
      noteError(error);
    }
    return facility;
  }

  /** Throws with a message for the user. */
  async function readFeed(wired: UpdateFacility): Promise<void> {
    try {
      // A failed download doesn't reject here, because it runs in the background and reports
      // through `listener.error`.
      await wired.check();
    } catch (cause) {
      // Without a stored time the difference is about 0, so the feed doesn't count as lost. With a
      // last reading 31 days ago, the advice is added to the fault; with 29 days, the fault stands
      // alone.
      const { updateFeedReadAt = Date.now() } = getConfig();
      const isLost = Date.now() - updateFeedReadAt > FEED_LOSS_MS;
      const fault = describeFault(cause);
      throw new Error(isLost ? `${fault} ${GET_NEWEST_TEXT}` : fault, { cause });
    }
    applyConfig({ updateFeedReadAt: Date.now() });
  }

  /** The first failures count from the first start, and a clock that was once wrong mustn't hide them. */
  function startFeedClock(): void {
    // A missing time becomes `Infinity`, which is later than now, so the current time is stored. A
    // time in the future is replaced the same way, and a past one stays.
    const { updateFeedReadAt = Infinity } = getConfig();
    if (updateFeedReadAt > Date.now()) applyConfig({ updateFeedReadAt: Date.now() });
  }

  // Catches every failure of the check, because the timers that call it don't wait for the
  // promise.
  async function safeCheck(label: string): Promise<void> {
    try {
      if (facility) await readFeed(facility);
    } catch (error) {
      log(`${label} check failed:`, error);
      reportError(error);
    }
  }

  /** Returns the reason for a failure, because only the caller can tell the user what came of the click. */
  async function runInstallStep(
    step: (wired: UpdateFacility) => Promise<void>,
  ): Promise<{ ok: true } | Failure> {
    if (!facility) return { ok: false, error: "updater not available" };
    if (!state.downloadedVersion) {
      return { ok: false, error: state.lastError ?? "no update has been downloaded" };
    }
    try {
      await step(facility);
      return { ok: true };
    } catch (error) {
      log("installing failed:", error);
      // The facility has dropped this release as well, so another click is answered with the
      // stored error. After other failures the version stays, and the step can be tried again.
      if (error instanceof UnfitRelease) state.downloadedVersion = null;
      return { ok: false, error: noteError(error) };
    }
  }

  async function installAndQuit(wired: UpdateFacility): Promise<void> {
    const command = await wired.install();
    // Two clicks may both get this far. Nothing is awaited between this test and the assignment,
    // so only one of them orders the relaunch.
    if (isQuitting) return;
    isQuitting = true;
    desktop.relaunchAfterExit(command);
    // On a later turn, so that the answer is sent first.
    setImmediate(() => desktop.quit());
  }

  function registerHandlers(): void {
    if (ipcHandlersRegistered) return;
    ipcHandlersRegistered = true;

    handle("updater:status", () => ({
      currentVersion,
      isDev: !isPackaged,
      ...state,
      supported: isPackaged && isPublishConfigured() && facility !== null,
    }));

    handle("updater:check", async () => {
      if (!isPackaged) return { ok: false, reason: "dev-mode" };
      if (!isPublishConfigured()) return { ok: false, reason: "unavailable" };
      const wired = wireAutoUpdater();
      if (!wired) return { ok: false, reason: "unavailable", error: state.lastError ?? undefined };
      try {
        // This failure goes back as the answer and isn't sent as an event, unlike that of a timed
        // check.
        await readFeed(wired);
        return { ok: true };
      } catch (error) {
        return { ok: false, error: noteError(error) };
      }
    });

    handle("updater:prepare", () => runInstallStep((wired) => wired.prepare()));
    handle("updater:applyAndRestart", () => runInstallStep(installAndQuit));
  }

  /** Sets the window that receives update events. The first call also starts the checks. */
  function init(window: DesktopWindow): void {
    // Set before any early return, so that a later call with a new window redirects the events
    // without starting more timers.
    mainWindow = window;
    registerHandlers();
    if (timers.length) return;
    if (!isPackaged) return log("skipped — dev mode");
    if (!isPublishConfigured()) return;
    if (!wireAutoUpdater()) {
      return log("init: wiring failed — auto-updates disabled this session");
    }
    startFeedClock();
    timers = [
      setTimeout(() => void safeCheck("initial"), CHECK_AFTER_LAUNCH_MS),
      setInterval(() => void safeCheck("periodic"), CHECK_EVERY_MS),
    ];
    // Waiting for the next check mustn't keep the process alive.
    for (const timer of timers) timer.unref();
  }

  // Stops the timed checks but not a running download. The emptied list lets a later `init` start
  // them again.
  function shutdown(): void {
    timers.forEach(clearTimeout);
    timers = [];
  }

  return { init, shutdown };
}

function log(...parts: unknown[]): void {
  console.info("[updater]", ...parts);
}
