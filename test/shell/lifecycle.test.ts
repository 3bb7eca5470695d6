/*
 * Starts the application through a fixture and checks the order of its events when it is closed,
 * signalled, crashed or relaunched. What has happened is read from the recorded events, the exit
 * code of the process and files written by relaunched programs. Whether the browser's processes
 * are gone is looked up in /proc, so the tests that do this need a system that has it.
 */
import assert from "node:assert/strict";
import { existsSync, readdirSync, readFileSync, rmSync } from "node:fs";
import path from "node:path";
import { test } from "node:test";
import { startFixture, until } from "./fixture/index.js";

/**
 * Finds any process whose command line contains the data folder's path, which is unique to one
 * start of the fixture.
 */
function isUsedByProcess(folder: string): boolean {
  return readdirSync("/proc").some((entry) => {
    if (!/^\d+$/.test(entry)) return false;
    // A process may end between the listing and this read, and then doesn't use the folder any
    // more.
    try {
      return readFileSync(`/proc/${entry}/cmdline`, "utf8").includes(folder);
    } catch {
      return false;
    }
  });
}

test("closing the last window ends the application", async (t) => {
  const { quit, getEventNames, dataFolder } = await startFixture(t);
  assert.equal(await quit(), 0);
  assert.deepEqual(getEventNames(), [
    "window ready-to-show",
    "window close",
    "window closed",
    "all-windows-closed",
    "before-quit",
    "will-quit",
    "quit",
  ]);
  // The browser's helper processes end a moment after the browser.
  await until(() => !isUsedByProcess(dataFolder));
});

test("a slow shutdown shows a panel, and closing that doesn't start another shutdown", async (t) => {
  const { quit, getEventNames, dataFolder } = await startFixture(t, { cleanupMs: 50 });
  assert.equal(await quit(), 0);
  // The three events of the window itself are left out here. Closing the panel brings a second
  // will-quit, but neither all-windows-closed nor before-quit again.
  assert.deepEqual(getEventNames().slice(3), [
    "all-windows-closed",
    "before-quit",
    "will-quit",
    "panel ready-to-show",
    "panel closed",
    "will-quit",
    "quit",
  ]);
  // The browser's helper processes end a moment after the browser.
  await until(() => !isUsedByProcess(dataFolder));
});

test("a signal quits the application like any other way", async (t) => {
  for (const signal of ["SIGINT", "SIGTERM", "SIGHUP"] as const) {
    // This is the application's process and hides the global of the same name.
    const { process, getEventNames } = await startFixture(t);
    process.kill(signal);
    await until(() => process.exitCode === 0);
    // Unlike after closing the window, before-quit comes first here and the window closes as a
    // result of it.
    assert.deepEqual(getEventNames().slice(1), [
      "before-quit",
      "window close",
      "window closed",
      "will-quit",
      "quit",
    ]);
  }
});

test("distinguishes a browser crash from a window that the user closed", async (t) => {
  const { browser, process, getEvents } = await startFixture(t);
  const session = await browser.target().createCDPSession();
  // The connection breaks together with the browser, so the command's own failure is expected.
  await session.send("Browser.crash").catch(() => {});
  await until(() => process.exitCode === 0);
  // The crash has to be reported before the window's close, or it would look like the user's
  // doing.
  assert.deepEqual(getEvents().slice(1, 3), [["helper-process-gone", "browser"], ["window close"]]);
});

test("reports a page process that died", async (t) => {
  const { page, getEventNames } = await startFixture(t);
  // This isn't awaited, since the page's process dies during the navigation.
  void page.goto("chrome://crash").catch(() => {});
  await until(() => getEventNames().includes("window page-process-gone"));
});

test("a relaunch starts the given program once the process has ended", async (t) => {
  const { quit, request, dataFolder } = await startFixture(t);
  const file = path.join(dataFolder, "relaunched");
  const script = `require("fs").writeFileSync(process.argv[1], "yes")`;
  await request("desktop", "relaunchAfterExit", [process.execPath, "-e", script, file]);
  // A second request without a program mustn't discard the one given before.
  await request("desktop", "relaunchAfterExit");
  assert.equal(existsSync(file), false);
  assert.equal(await quit(), 0);
  await until(() => existsSync(file));
});

test("a process that still has work lets the next one start first", async (t) => {
  const {
    quit,
    request,
    process: first,
    dataFolder,
  } = await startFixture(t, {
    cleanupMs: 50,
    workMs: 3_000,
  });
  const file = path.join(dataFolder, "relaunched");
  const script = `require("fs").writeFileSync(process.argv[1], "yes")`;
  await request("desktop", "relaunchAfterExit", [process.execPath, "-e", script, file]);
  // Not awaited yet, so that the process can be watched while it ends.
  const exitCode = quit();
  await until(() => existsSync(file));
  // The new program has already written its file while the old process is still at work.
  assert.equal(first.exitCode, null);
  // With the file gone, the last check shows that the program isn't started a second time when the
  // process ends.
  rmSync(file);
  assert.equal(await exitCode, 0);
  assert.equal(existsSync(file), false);
});

test("the browser doesn't outlive a killed process", async (t) => {
  const { process, dataFolder } = await startFixture(t);
  // Without this, the wait below would also succeed if the search never found the browser.
  assert.equal(isUsedByProcess(dataFolder), true);
  // SIGKILL can't be handled, so the application has no chance to close the browser itself.
  process.kill("SIGKILL");
  await until(() => !isUsedByProcess(dataFolder));
});
