import assert from "node:assert/strict";
import { spawn } from "node:child_process";
import { once } from "node:events";
import {
  cpSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from "node:fs";
import os from "node:os";
import path from "node:path";
import { test, type TestContext } from "node:test";
import { setTimeout as delay } from "node:timers/promises";
import { type Application, startApplication } from "../support/application.js";

const MAIN = "app/main/main.js";

interface Entry {
  source: string;
  error: { message: string } | null;
  meta: Record<string, unknown>;
}

function readCrashLog({ userDataFolder }: Application): Entry[] {
  const lines = readFileSync(path.join(userDataFolder, "crash-log.jsonl"), "utf8")
    .trim()
    .split("\n");
  return lines.map((line) => JSON.parse(line) as Entry);
}

/** A copy of the built application that a test may break. */
function copyApplication(t: TestContext): string {
  const folder = mkdtempSync(path.join(os.tmpdir(), "zuderud-eviduv-copy-"));
  t.after(() => rmSync(folder, { recursive: true, force: true }));
  const copy = path.join(folder, "application");
  cpSync("dist/app", path.join(copy, "app"), { recursive: true });
  cpSync("package.json", path.join(copy, "package.json"));
  symlinkSync(path.resolve("node_modules"), path.join(copy, "node_modules"), "junction");
  return copy;
}

test("one window from the start to a clean end", async (t) => {
  const app = await startApplication(t);
  assert.match(app.page.url(), /\/renderer\/start\/get-started\.html$/);

  // Another application, with data of its own, comes in front.
  await startApplication(t);
  await app.page.waitForFunction(() => !document.hasFocus(), { polling: 50 });
  await app.page.evaluate(() => {
    addEventListener("focus", () => (document.documentElement.id = "focused"));
  });
  const env = { ...process.env, ZUDERUD_EVIDUV_DATA: app.dataFolder };
  const secondLaunch = spawn(process.execPath, [path.join("dist", MAIN)], { env });
  assert.deepEqual(await once(secondLaunch, "exit"), [0, null]);
  await app.page.waitForSelector("#focused");
  assert.equal((await app.browser.pages()).length, 1);

  assert.equal(await app.quit(), 0);
  assert.deepEqual(
    readCrashLog(app).map(({ source, meta }) => [source, meta.outcome]),
    [["quit-trace", "clean"]],
  );
});

test("a module that fails to load costs only its own feature", async (t) => {
  const copy = copyApplication(t);
  writeFileSync(
    path.join(copy, "app/main/updater/updater.js"),
    'throw new Error("broken on purpose");',
  );
  const app = await startApplication(t, { command: [path.join(copy, MAIN)] });
  assert.match(app.page.url(), /get-started\.html$/);
  await app.quit();
  const [failure, quit] = readCrashLog(app);
  assert.deepEqual(
    [failure?.source, failure?.error?.message, failure?.meta],
    ["require-failed", "broken on purpose", { label: "updater", mod: "./updater" }],
  );
  assert.equal(quit?.source, "quit-trace");
});

test("a launch during the shutdown starts the application again after it", async (t) => {
  const copy = copyApplication(t);
  const plugin = path.join(copy, "../plugins/late");
  mkdirSync(plugin, { recursive: true });
  const manifest = { name: "late", version: "1.0.0", ipcNamespace: "late", main: "main.mjs" };
  writeFileSync(path.join(plugin, "plugin.json"), JSON.stringify(manifest));
  // Asking for the lock is what a second launch does. The second start quits by itself: nobody else
  // would end it.
  writeFileSync(
    path.join(plugin, "main.mjs"),
    `import { existsSync, writeFileSync } from "node:fs";
    import { desktop } from "../../application/app/shell/index.js";
    export function register({ paths }) {
      const started = paths.userData + "/started";
      if (existsSync(started)) {
        process.on("exit", () => writeFileSync(started + "-again", ""));
        return desktop.quit();
      }
      writeFileSync(started, "");
      return () => desktop.requestSingleInstanceLock();
    }`,
  );
  const app = await startApplication(t, {
    command: [path.join(copy, MAIN)],
    config: { enabledPlugins: ["late"] },
  });
  assert.equal(await app.quit(), 0);

  const startedAgain = path.join(app.userDataFolder, "started-again");
  for (let i = 0; i < 1000 && !existsSync(startedAgain); i++) await delay(20);
  assert.deepEqual(
    readCrashLog(app).map(({ source, meta }) => [source, meta.outcome]),
    [
      ["quit-trace", "clean"],
      ["quit-trace", "clean"],
    ],
  );
});
