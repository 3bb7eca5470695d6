import { dataFolder } from "../../support/data-folder.js";
import assert from "node:assert/strict";
import { mkdtempSync, writeFileSync } from "node:fs";
import path from "node:path";
import { test, type TestContext } from "node:test";
import { setImmediate as nextTurn } from "node:timers/promises";
import { PRODUCT_SITE } from "../../../app/contract/build-settings.js";
import { applyConfig } from "../../../app/main/config/config.js";
import type { UpdateFacility, UpdateListener } from "../../../app/main/updater/facility.js";
import { UnfitRelease } from "../../../app/main/updater/trial-run.js";
import { createUpdater } from "../../../app/main/updater/updater.js";
import { desktop, type DesktopWindow } from "../../../app/shell/index.js";
import { request } from "../../support/request.js";

const HOUR_MS = 60 * 60 * 1000;
const DAY_MS = 24 * HOUR_MS;

/**
 * What a test can vary. Left empty, it means a packaged build with harmless settings and a
 * facility whose methods all succeed.
 */
interface Build {
  isPackaged?: boolean;
  /** The content of `app-update.yml`. */
  settings?: string;
  facility?: Partial<UpdateFacility>;
  /** Why the facility can't be created. */
  failure?: string;
}

/**
 * The cast is needed because only the two members used here exist. Each window has its own list,
 * so a test can tell which one received an event.
 */
function createWindow() {
  const pushed: unknown[] = [];
  const send = (channel: string, payload: unknown) => pushed.push([channel, payload]);
  return { window: { isDestroyed: () => false, send } as unknown as DesktopWindow, pushed };
}

/** An updater with its clock stopped, bound to a window. */
function startUpdater(t: TestContext, build: Build = {}) {
  // The clock starts at 1000, the value that `lastCheckAt` is compared with later. `setImmediate`
  // isn't mocked, since `nextTurn` would otherwise never return.
  t.mock.timers.enable({ apis: ["setTimeout", "setInterval", "Date"], now: 1000 });
  t.mock.method(console, "info", () => {});
  const resourcesFolder = mkdtempSync(path.join(dataFolder, "resources-"));
  writeFileSync(path.join(resourcesFolder, "app-update.yml"), build.settings ?? "{}");
  const wired: UpdateListener[] = [];
  const updater = createUpdater({
    isPackaged: build.isPackaged ?? true,
    currentVersion: "1.0.0",
    resourcesFolder,
    createFacility(listener) {
      // Noted before the failure is thrown, so the length of `wired` counts attempts to create a
      // facility, including those that fail.
      wired.push(listener);
      if (build.failure) throw new Error(build.failure);
      return {
        check: async () => {},
        prepare: async () => {},
        install: async () => ["new", "main.js"],
        ...build.facility,
      };
    },
  });
  // Handlers stay registered after `shutdown`, so they are removed here for the next updater,
  // which uses the same channels.
  t.after(() => {
    updater.shutdown();
    for (const action of ["status", "check", "prepare", "applyAndRestart"]) {
      desktop.requests.removeHandler(`updater:${action}`);
    }
  });
  const { window, pushed } = createWindow();
  updater.init(window);
  return { ...updater, wired, pushed };
}

test("builds without updates say so, and don't check for any", async (t) => {
  // The number is how often a facility may be created. The first two builds are ruled out before
  // that; the third tries once and keeps the error for the status.
  const cases: [Build, object, number][] = [
    [{ isPackaged: false }, { ok: false, reason: "dev-mode" }, 0],
    [{ settings: "url: replace_with_gh_owner" }, { ok: false, reason: "unavailable" }, 0],
    [{ failure: "no key" }, { ok: false, reason: "unavailable", error: "no key" }, 1],
  ];
  for (const [build, answer, attempts] of cases) {
    // As a subtest, each case runs its own cleanup, which removes the handlers before the next
    // case registers them.
    await t.test(JSON.stringify(build), async (t) => {
      const { wired, pushed } = startUpdater(t, build);
      // Goes past the 30 s and the first 4 hours, so a check that was scheduled by mistake would
      // have had its chance.
      t.mock.timers.tick(5 * HOUR_MS);
      assert.deepEqual(await request("updater:check"), answer);
      const { isDev, supported, lastError } = await request("updater:status");
      const expected = [build.isPackaged === false, false, build.failure ?? null];
      assert.deepEqual([isDev, supported, lastError], expected);
      assert.deepEqual(await request("updater:applyAndRestart"), {
        ok: false,
        error: "updater not available",
      });
      assert.equal(wired.length, attempts);
      assert.deepEqual(pushed, []);
    });
  }
});

test("checks 30 s after launch and every 4 hours, however often the window is created", async (t) => {
  let checks = 0;
  const check = async () => void checks++;
  const { init, shutdown, wired, pushed } = startUpdater(t, { facility: { check } });
  const newest = createWindow();
  // The second call has to redirect events to the new window without starting a second schedule,
  // which would double the counts below.
  init(newest.window);
  t.mock.timers.tick(29_999);
  assert.equal(checks, 0);
  t.mock.timers.tick(1);
  assert.equal(checks, 1);
  // One check after 30 s and two more within the next 8 hours make three.
  t.mock.timers.tick(8 * HOUR_MS);
  assert.equal(checks, 3);
  wired[0]!.checking();
  assert.deepEqual(pushed, []);
  assert.deepEqual(newest.pushed, [["updater:event", { kind: "checking" }]]);
  // The cleanup in `startUpdater` calls this again, so a second `shutdown` must do no harm.
  shutdown();
  t.mock.timers.tick(8 * HOUR_MS);
  assert.equal(checks, 3);
});

test("every step reaches the window and the status", async (t) => {
  const { wired, pushed } = startUpdater(t);
  const release = { version: "1.1.0", releaseDate: "2026-01-01", autoInstall: true };
  const listener = wired[0]!;
  listener.checking();
  listener.available(release);
  // The percentage is cut to a whole number from 0 to 100: a missing value becomes 0, 42.9 becomes
  // 42, 104.7 becomes 100 and -3 becomes 0. The status then holds the last one, 0.
  for (const percent of [undefined, 42.9, 104.7, -3]) listener.progress(percent as number);
  assert.equal((await request("updater:status")).downloadPercent, 0);
  listener.downloaded("1.1.0");
  listener.notAvailable();
  listener.error(new Error("disk full"));
  const downloading = (percent: number) => ({ kind: "downloading", version: "1.1.0", percent });
  assert.deepEqual(
    pushed.map((push) => (push as unknown[])[1]),
    [
      { kind: "checking" },
      { kind: "available", ...release },
      ...[0, 42, 100, 0].map(downloading),
      { kind: "downloaded", version: "1.1.0" },
      { kind: "no-update", currentVersion: "1.0.0" },
      { kind: "error", error: "disk full" },
    ],
  );
  // The later "no update" and the error clear neither the offered release nor the downloaded
  // version. Only the percentage is back to null, as no download is running.
  assert.deepEqual(await request("updater:status"), {
    currentVersion: "1.0.0",
    isDev: false,
    lastCheckAt: 1000,
    lastError: "disk full",
    updateAvailable: release,
    downloadPercent: null,
    downloadedVersion: "1.1.0",
    supported: true,
  });
});

test("reports a failed check once: to its caller, or to the window after an automatic check", async (t) => {
  const check = () => Promise.reject(new Error("offline"));
  const { pushed } = startUpdater(t, { facility: { check } });
  assert.deepEqual(await request("updater:check"), { ok: false, error: "offline" });
  assert.deepEqual(pushed, []);
  t.mock.timers.tick(30_000);
  // The tick starts the check synchronously, but its rejection is handled in promise callbacks,
  // which need a turn to run.
  await nextTurn();
  assert.deepEqual(pushed, [["updater:event", { kind: "error", error: "offline" }]]);
});

test("says where newer versions are once the feed hasn't been read for a month", async (t) => {
  let isReachable = false;
  // A failed assertion throws an error with the message "offline", so this one function plays both
  // the lost and the working connection.
  const check = async () => assert.ok(isReachable, "offline");
  // A clock that was wrong at that time must not count.
  applyConfig({ updateFeedReadAt: 10_000 * DAY_MS });
  // The clock starts at 1000 ms, so the stored time lies about 10,000 days ahead. If it counted,
  // the hint wouldn't appear within this test.
  startUpdater(t, { facility: { check } });
  const plain = { ok: false, error: "offline" };
  const lost = { ok: false, error: `offline Get the newest version from ${PRODUCT_SITE}.` };
  // Days add up over the calls: 29 and then 2 make 31. `setTime` moves the date without firing
  // timers, so no automatic check joins in.
  const checkAfter = (days: number) => {
    t.mock.timers.setTime(Date.now() + days * DAY_MS);
    return request("updater:check");
  };
  assert.deepEqual(await checkAfter(29), plain);
  assert.deepEqual(await checkAfter(2), lost);
  isReachable = true;
  // A successful read starts the month anew, which is why 29 days later the plain message is back
  // and after 31 the hint returns.
  assert.deepEqual(await checkAfter(0), { ok: true });
  isReachable = false;
  assert.deepEqual(await checkAfter(29), plain);
  assert.deepEqual(await checkAfter(2), lost);
});

test("an update that doesn't run here isn't offered as ready any more", async (t) => {
  const prepare = () => Promise.reject(new UnfitRelease());
  const { wired } = startUpdater(t, { facility: { prepare } });
  wired[0]!.downloaded("1.1.0");
  const refusal = { ok: false, error: "This update doesn't run on this computer." };
  // The button stays in the open dialog.
  for (let click = 0; click < 2; click++) {
    // The first refusal withdraws the downloaded version. The second request must still give the
    // same reason, and not say that nothing was downloaded.
    assert.deepEqual(await request("updater:prepare"), refusal);
  }
  const { downloadedVersion, lastError } = await request("updater:status");
  assert.deepEqual([downloadedVersion, lastError], [null, refusal.error]);
});

test("installs once when asked, and only what was downloaded", async (t) => {
  const fail = () => Promise.reject(new Error("broken archive"));
  const facility: Partial<UpdateFacility> = { prepare: fail, install: fail };
  // The wrappers look up the method at each call, so the test can exchange it while the updater
  // runs. Passing the functions themselves would fix them at the start.
  const { wired } = startUpdater(t, {
    facility: { prepare: () => facility.prepare!(), install: () => facility.install!() },
  });
  const calls: unknown[] = [];
  // Both are replaced because the real ones would act on the process that runs the tests. Their
  // shared list also shows the order of the calls.
  t.mock.method(desktop, "relaunchAfterExit", (command: string[]) => calls.push(command));
  t.mock.method(desktop, "quit", () => calls.push("quit"));
  const steps = ["updater:prepare", "updater:applyAndRestart"] as const;
  // In the first round nothing has been downloaded, so the facility isn't reached. The
  // announcement at the end of the round lets the second one through to the failing methods.
  for (const error of ["no update has been downloaded", "broken archive"]) {
    for (const step of steps) assert.deepEqual(await request(step), { ok: false, error });
    wired[0]!.downloaded("1.1.0");
  }
  facility.prepare = async () => {};
  assert.deepEqual(await request("updater:prepare"), { ok: true });
  await nextTurn();
  // Preparing alone must neither schedule a restart nor quit.
  assert.deepEqual(calls, []);

  facility.install = async () => ["new", "main.js"];
  // Two requests at once, as from a double click, must lead to one relaunch and one quit. The
  // relaunch has to be arranged first, since it takes effect when the application exits.
  await Promise.all([request("updater:applyAndRestart"), request("updater:applyAndRestart")]);
  await nextTurn();
  assert.deepEqual(calls, [["new", "main.js"], "quit"]);
});
