// Shuts the application down within a time budget, so that no wallet program is left holding a wallet
// file or a port, and keeps a trace of how long each part took.
import type { Desktop, DesktopWindow } from "../../shell/index.js";
import { withTimeLimit } from "../time-limit.js";

const QUIT_BUDGET_MS = 8000;
const QUIT_HARD_EXIT_MS = 12000;
/** Short, because the browser ended with the last window and takes a while to show another one. */
const CLOSING_PANEL_START_MS = 100;

export interface CleanupStep {
  label: string;
  /** Absent when its module is. */
  run?: () => unknown;
  /** The limit for a step that must not use up the time of the later ones. */
  limitMs?: number;
}

export interface ShutdownOptions {
  desktop: Pick<Desktop, "on" | "quit" | "exit" | "makeWay">;
  /** Groups run one after the other, the steps of a group in parallel. */
  cleanup(): CleanupStep[][];
  /** Must be finished before the process ends, however long it takes. The next start doesn't wait for it. */
  finishSaves?: () => Promise<void>;
  /** The last part of the cleanup, when the process ends; can't wait for anything. */
  lastWipe(): void;
  openClosingPanel(): DesktopWindow;
  note(source: string, meta: object): void;
  now?: () => number;
}

type Outcome = "clean" | "budget-exceeded" | "hard-exit";

interface TraceRecord {
  stage: string;
  at: number;
  ms?: number;
  error?: string;
  skipped?: true;
}

export function installShutdown(options: ShutdownOptions) {
  const { desktop, now = () => performance.now() } = options;
  const trace: TraceRecord[] = [];
  let startedAt: number | undefined;
  let cleanup: "not started" | "running" | "done" = "not started";
  let closingPanel: DesktopWindow | undefined;

  const elapsedMs = () => Math.round(now() - (startedAt ??= now()));

  function mark(stage: string, extra: Partial<TraceRecord> = {}): void {
    trace.push({ stage, at: elapsedMs(), ...extra });
  }

  function writeTrace(outcome: Outcome): void {
    const totalMs = elapsedMs();
    console.log(`[main] quit (${outcome}) took ${totalMs}ms —`, JSON.stringify(trace));
    options.note("quit-trace", { outcome, totalMs, stages: trace });
  }

  async function runStep({ label, run, limitMs }: CleanupStep): Promise<void> {
    if (!run) return mark(label, { skipped: true });
    const started = now();
    const ms = () => Math.round(now() - started);
    try {
      await (limitMs ? withTimeLimit(run(), limitMs) : run());
      mark(label, { ms: ms() });
    } catch (error) {
      mark(label, { ms: ms(), error: error instanceof Error ? error.message : String(error) });
    }
  }

  async function cleanUp(): Promise<void> {
    for (const group of options.cleanup()) await Promise.all(group.map(runStep));
  }

  function openClosingPanel(): void {
    try {
      closingPanel = options.openClosingPanel();
      closingPanel.once("ready-to-show", () => mark("closing-panel-shown"));
    } catch (error) {
      console.warn("[main] closing panel failed:", error);
    }
  }

  async function shutDown(): Promise<void> {
    const hardExitTimer = setTimeout(() => {
      mark("hard-exit");
      writeTrace("hard-exit");
      desktop.exit(0);
    }, QUIT_HARD_EXIT_MS);
    hardExitTimer.unref();
    const panelTimer = setTimeout(openClosingPanel, CLOSING_PANEL_START_MS);

    const outcome = await withTimeLimit(cleanUp(), QUIT_BUDGET_MS).then(
      () => "clean" as const,
      () => "budget-exceeded" as const,
    );
    if (outcome === "budget-exceeded") mark(outcome);
    clearTimeout(panelTimer);
    mark("cleanup-done");
    writeTrace(outcome);
    // Not closed: that would count as closing the last window.
    closingPanel?.destroy();
    if (outcome === "budget-exceeded" && options.finishSaves) {
      await desktop.makeWay();
      clearTimeout(hardExitTimer);
      await options.finishSaves();
    }
    cleanup = "done";
    setImmediate(() => desktop.quit());
  }

  desktop.on("before-quit", () => mark("before-quit"));
  desktop.on("all-windows-closed", () => {
    mark("window-all-closed");
    desktop.quit();
  });
  desktop.on("will-quit", (event) => {
    if (cleanup === "done") return;
    event.hold();
    if (cleanup === "running") return;
    cleanup = "running";
    mark("will-quit");
    void shutDown();
  });
  desktop.on("quit", () => options.lastWipe());

  return {
    mark,
    /** True from the first sign of a quit, which can't be undone. */
    isUnderWay: () => startedAt !== undefined,
  };
}
