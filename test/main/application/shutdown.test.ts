/*
 * Runs the shutdown sequence against a mocked clock and a played desktop. `startApplication` gives
 * `installShutdown` its collaborators and collects what it does in `log` and its traces in
 * `notes`; a test then sets off a quit and moves time on with `pass`. Limits of 8 and 12 seconds
 * therefore cost no real waiting, and the times in the traces are exact. The order of the entries
 * in `log` matters as much as the entries.
 */
import assert from "node:assert/strict";
import { afterEach, beforeEach, mock, test } from "node:test";
import { installShutdown, type CleanupStep } from "../../../app/main/application/shutdown.js";
import type { DesktopWindow } from "../../../app/shell/index.js";

const hangs = () => new Promise(() => {});
/**
 * Returns a function, so the time starts to run with the step and not when the list is made.
 */
const takes = (ms: number) => () => new Promise((resolve) => setTimeout(resolve, ms));

beforeEach(() => {
  // `Date` is mocked along with the timers, so the measured times and the timeouts can't drift
  // apart.
  mock.timers.enable({ apis: ["setTimeout", "setImmediate", "Date"] });
  mock.method(console, "log", () => {});
});
afterEach(() => mock.reset());

/** Advances the clock in small steps, and runs everything that falls due. */
async function pass(ms: number): Promise<void> {
  // A step that ends often sets the next timer from a promise. One big tick would leave that timer
  // starting late, so promise callbacks get 30 turns after each 20 ms. The first round moves no
  // time and only runs what is already waiting.
  for (let passed = 0; passed <= ms; passed += 20) {
    if (passed > 0) mock.timers.tick(20);
    for (let turn = 0; turn < 30; turn++) await Promise.resolve();
  }
}

/** Plays the desktop's part in a quit. `log` records what the shutdown does. */
function startApplication(steps: CleanupStep[][], finishSaves?: () => Promise<void>) {
  const log: string[] = [];
  const notes: { outcome: string; totalMs: number; stages: Record<string, unknown>[] }[] = [];
  const listeners: Record<string, (event?: { hold(): void }) => void> = {};
  // Fires the events in the order of a real quit. When the shutdown holds `will-quit`, this
  // attempt stops there, and the shutdown has to call `quit` again after the cleanup. That is why
  // a good run logs "held" first and "ended" last.
  const quit = () => {
    listeners["before-quit"]!();
    let held = false;
    listeners["will-quit"]!({ hold: () => (held = true) });
    if (held) return log.push("held");
    listeners.quit!();
    log.push("ended");
  };
  const shutdown = installShutdown({
    desktop: {
      on: (event, listener) => void (listeners[event] = listener as never),
      quit,
      exit: ((code: number) => log.push(`exit ${code}`)) as never,
      makeWay: async () => void log.push("way made"),
    },
    cleanup: () => steps,
    finishSaves,
    lastWipe: () => log.push("last wipe"),
    openClosingPanel: () => {
      log.push("panel");
      const panel = {
        // The panel is ready 800 ms after it opens. The trace below has it shown at 900, so it
        // opens 100 ms into the quit, and a quit that takes 80 ms never gets that far.
        once: (_event: string, isReady: () => void) => setTimeout(isReady, 800),
        destroy: () => log.push("panel gone"),
      };
      return panel as unknown as DesktopWindow;
    },
    note: (source, meta) => {
      assert.equal(source, "quit-trace");
      // A copy keeps the trace as it was at this moment, whatever is added to its stages later.
      notes.push(structuredClone(meta) as (typeof notes)[number]);
    },
    now: () => Date.now(),
  });
  return { shutdown, log, notes, quit, closeLastWindow: () => listeners["all-windows-closed"]!() };
}

test("a quick quit runs every step in order, shows no panel and leaves a clean trace", async () => {
  const ran: string[] = [];
  // The outer list runs one entry after another, the steps within an entry side by side: the two
  // programs take 40 and 80 ms, and the total is 80, not 120. A step that throws, rejects or has
  // nothing to run is put in the trace and doesn't stop the ones after it.
  const app = startApplication([
    [{ label: "first", run: () => ran.push("first") }],
    [{ label: "absent" }],
    [
      {
        label: "fails",
        run: () => {
          throw new Error("no luck");
        },
      },
    ],
    [{ label: "rejects", run: () => Promise.reject(new Error("later")) }],
    [
      { label: "one program", run: takes(40) },
      { label: "other program", run: takes(80) },
    ],
    [{ label: "last", run: () => ran.push("last") }],
  ]);
  assert.equal(app.shutdown.isUnderWay(), false);
  app.shutdown.mark("window-close");
  assert.equal(app.shutdown.isUnderWay(), true);
  // Closing the last window must be enough: the test never calls `quit`, yet the trace has to
  // contain its events.
  app.closeLastWindow();
  await pass(100);

  assert.deepEqual(ran, ["first", "last"]);
  assert.deepEqual(app.log, ["held", "last wipe", "ended"]);
  assert.equal(app.notes.length, 1);
  assert.deepEqual(app.notes[0], {
    outcome: "clean",
    totalMs: 80,
    stages: [
      { stage: "window-close", at: 0 },
      { stage: "window-all-closed", at: 0 },
      { stage: "before-quit", at: 0 },
      { stage: "will-quit", at: 0 },
      { stage: "first", at: 0, ms: 0 },
      { stage: "absent", at: 0, skipped: true },
      { stage: "fails", at: 0, ms: 0, error: "no luck" },
      { stage: "rejects", at: 0, ms: 0, error: "later" },
      { stage: "one program", at: 40, ms: 40 },
      { stage: "other program", at: 80, ms: 80 },
      { stage: "last", at: 80, ms: 0 },
      { stage: "cleanup-done", at: 80 },
    ],
  });
});

test("a step with a time limit can't use up the time of the steps after it", async () => {
  const app = startApplication([
    [{ label: "plug-ins", run: hangs, limitMs: 1500 }],
    [{ label: "wallet", run: takes(1000) }],
  ]);
  app.quit();
  await pass(2600);
  assert.equal(app.notes[0]?.outcome, "clean");
  // Only cleanup steps that ran have `ms`. `at` is when a step ended: the plug-ins are given up at
  // 1500, and the wallet's 1000 ms then end at 2500.
  const [plugins, wallet] = app.notes[0].stages.filter(({ ms }) => ms !== undefined);
  assert.equal(plugins?.error, "not done after 1500 ms");
  assert.deepEqual(wallet, { stage: "wallet", at: 2500, ms: 1000 });
});

test("a step that hangs is cut off when time is up, behind a panel that starts no second quit", async () => {
  const app = startApplication([[{ label: "wallet", run: hangs }]]);
  app.quit();
  // Stops 100 ms short of the 8000 ms limit, while the panel is still open.
  await pass(7900);
  // The user closes the panel, and then quits again.
  app.closeLastWindow();
  app.quit();
  // Both further attempts are held, and neither opens another panel or starts the cleanup anew.
  assert.deepEqual(app.log, ["held", "panel", "held", "held"]);
  await pass(200);
  assert.deepEqual(app.log.slice(4), ["panel gone", "last wipe", "ended"]);
  assert.deepEqual(
    app.notes.map(({ outcome, totalMs }) => [outcome, totalMs]),
    [["budget-exceeded", 8000]],
  );
  const panelShown = { stage: "closing-panel-shown", at: 900 };
  assert.deepEqual(
    app.notes[0]!.stages.find(({ stage }) => stage === panelShown.stage),
    panelShown,
  );
});

test("a save that must not be cut off continues while the application starts again", async () => {
  // The save starts here, once. The cleanup step and `finishSaves` wait for the same promise, so
  // being asked twice doesn't save twice.
  const save = takes(60_000)();
  const finishSaves = () => save.then(() => {});
  const app = startApplication([[{ label: "wallet", run: () => save }]], finishSaves);
  app.quit();
  await pass(50_000);
  // Something else asks to quit again.
  app.quit();
  // At 50 s both the 8 s and the 12 s limit are long past, yet nothing has ended the process. The
  // panel has gone and the way is clear for a new start, but a further quit is still held.
  assert.deepEqual(app.log, ["held", "panel", "panel gone", "way made", "held"]);
  // This passes the 60 s mark, where the save is done and the quit may go through.
  await pass(10_100);
  assert.deepEqual(app.log.slice(5), ["last wipe", "ended"]);
});

test("a process that is still running after 12 s ends itself", async () => {
  const app = startApplication([[{ label: "wallet", run: hangs }]]);
  app.quit();
  await pass(12_000);
  // In the played desktop, "ended" stops nothing, so the process counts as still running after the
  // 8 s limit. The last resort then ends it at 12 s and leaves a second trace.
  assert.equal(app.log.at(-1), "exit 0");
  assert.deepEqual(
    app.notes.map(({ outcome }) => outcome),
    ["budget-exceeded", "hard-exit"],
  );
});
