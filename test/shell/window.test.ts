/*
 * Checks the order of commands when a window opens, with a browser that answers only when the test
 * lets it. While any of the three setup commands is unanswered, no page may be loaded.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import { setImmediate as turn } from "node:timers/promises";
import type { AppWindow } from "../../app/shell/browser.js";
import type { Connection } from "../../app/shell/devtools.js";
import { createPermissions } from "../../app/shell/permissions.js";
import { createRequestRegistry } from "../../app/shell/request-registry.js";
import { createWindow } from "../../app/shell/window.js";

/** A browser whose answers to commands come from the test. */
function createSlowBrowser() {
  // Keeps the function that settles each command's promise, by method. An entry also shows that
  // the command was sent.
  const sent = new Map<string, (answer: unknown) => void>();
  const send = (method: string) => new Promise((resolve) => sent.set(method, resolve));
  const session = { send, tell: () => {}, on: () => {} } as unknown as Connection;
  const window: AppWindow = {
    id: "window",
    page: session,
    browser: session,
    run() {},
    close() {},
    closed: new Promise(() => {}),
  };
  return { window, sent };
}

test("loads no later page before the browser has the page script", async () => {
  const { window: appWindow, sent } = createSlowBrowser();
  const window = createWindow(
    {
      width: 800,
      height: 600,
      backgroundColors: { dark: "#07172a", light: "#f3f6fa" },
      firstPage: "/first.html",
    },
    () => Promise.resolve(appWindow),
    {
      requests: createRequestRegistry(),
      getPageRules: () => ({ mayNavigate: () => true, newWindowRefused() {} }),
      permissions: createPermissions(),
      gone() {},
    },
  );
  // Not awaited, because the test never answers the navigation.
  void window.loadPage("/page.html");
  for (const command of [
    "Runtime.enable",
    "Runtime.addBinding",
    "Page.addScriptToEvaluateOnNewDocument",
  ]) {
    // Gives waiting promise callbacks time to run, so that a navigation sent too early would show
    // up here.
    await turn();
    assert.equal(sent.has("Page.navigate"), false, `before the answer to ${command}`);
    // Fails if the command hasn't been sent by now, so the sequence itself is checked too.
    sent.get(command)!({});
  }
  await turn();
  assert.equal(sent.has("Page.navigate"), true);
});
