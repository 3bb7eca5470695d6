import assert from "node:assert/strict";
import { execSync, spawn } from "node:child_process";
import { once } from "node:events";
import {
  chmodSync,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from "node:fs";
import path from "node:path";
import { test } from "node:test";
import { pathToFileURL } from "node:url";
import { ZANO_EXPLORER_URL } from "../../app/contract/build-settings.js";
import { findBrowser, findBrowsers } from "../../app/shell/find-browser.js";
import { type Application, startApplication } from "../support/application.js";
import { copyApplication } from "../support/copy-application.js";
import { temporaryFolder } from "../support/temporary-folder.js";
import { until } from "../support/until.js";

/**
 * Relative, since it is joined to `dist` for the built application and to a copy's folder for a
 * changed one.
 */
const MAIN = "app/main/main.js";

/**
 * One line of the crash log. `error` is null for entries that aren't about an error, and its
 * fields other than `message` are `unknown`, so a test has to convert or compare them.
 */
interface Entry {
  source: string;
  error: { message: string; [field: string]: unknown } | null;
  meta: Record<string, unknown>;
}

/**
 * Each line of the file is a JSON document of its own. The trim removes the last line break, which
 * would otherwise leave an empty string that `JSON.parse` refuses. An empty or absent file throws,
 * so a test can call this only when at least one entry is expected.
 */
function readCrashLog({ userDataFolder }: Application): Entry[] {
  const lines = readFileSync(path.join(userDataFolder, "crash-log.jsonl"), "utf8")
    .trim()
    .split("\n");
  return lines.map((line) => JSON.parse(line) as Entry);
}

test("opens one window, comes to the front at a second launch, and quits cleanly", async (t) => {
  const app = await startApplication(t);
  assert.match(app.page.url(), /\/renderer\/start\/get-started\.html$/);

  // Another application with its own data takes the focus.
  await startApplication(t);
  // The window has to lose the focus first, or the second launch couldn't give it back and no
  // `focus` event would come. The fixed interval matters because the default polling follows
  // animation frames, which a covered window may not get.
  await app.page.waitForFunction(() => !document.hasFocus(), { polling: 50 });
  // The mark stays in the document, so the focus is noticed even if it comes before the test
  // starts to wait for it.
  await app.page.evaluate(() => {
    addEventListener("focus", () => (document.documentElement.id = "focused"));
  });
  // The same data folder is what makes this a second launch of the first application, and not
  // another independent one like the one that took the focus.
  const env = { ...process.env, ZUDERUD_EVIDUV_DATA: app.dataFolder };
  const secondLaunch = spawn(process.execPath, [path.join("dist", MAIN)], { env });
  // The `exit` event carries the exit code and the signal, so `[0, null]` means that the process
  // ended by itself and without an error.
  assert.deepEqual(await once(secondLaunch, "exit"), [0, null]);
  await app.page.waitForSelector("#focused");
  // The launch only raised the window that was there and added no second one.
  assert.equal((await app.browser.pages()).length, 1);

  assert.equal(await app.quit(), 0);
  // The whole list is compared, so an additional entry, such as an error during the shutdown,
  // fails the test as well.
  assert.deepEqual(
    readCrashLog(app).map(({ source, meta }) => [source, meta.outcome]),
    [["quit-trace", "clean"]],
  );
});

test(
  "a launch on another screen says where the application is open, and how to close it",
  { skip: process.platform !== "linux" && "other systems have one screen a user" },
  async (t) => {
    const app = await startApplication(t);
    const programs = temporaryFolder();
    const log = path.join(programs, "log");
    // Stands in for the dialog program and writes each of its arguments on a line of its own, so
    // that the test can read the message. It returns at once, as if the user had closed the
    // dialog.
    const zenity = `#!/bin/sh\nprintf '%s\\n' "$@" > "${log}"\n`;
    writeFileSync(path.join(programs, "zenity"), zenity, { mode: 0o755 });
    const env = {
      ...process.env,
      PATH: `${programs}:${process.env.PATH}`,
      ZUDERUD_EVIDUV_DATA: app.dataFolder,
      DISPLAY: "localhost:10.0",
    };
    const secondLaunch = spawn(process.execPath, [path.join("dist", MAIN)], { env });
    assert.deepEqual(await once(secondLaunch, "exit"), [0, null]);
    const message = readFileSync(log, "utf8");
    // The message has to name the first application's screen, not the one that this launch was
    // given.
    assert.ok(message.includes(`(${process.env.DISPLAY})`), message);

    // The flag `m` lets the pattern match one line within the message. It admits nothing but
    // `kill` and a number, so `execSync` can't run any other part of the text.
    const [command] = /^kill \d+$/m.exec(message)!;
    const ended = once(app.process, "exit");
    execSync(command);
    // Without an option, `kill` sends SIGTERM. A process that simply died of it would give `[null,
    // "SIGTERM"]`, so `[0, null]` shows that the application caught the signal and shut down in
    // order.
    assert.deepEqual(await ended, [0, null]);
    assert.deepEqual(
      readCrashLog(app).map(({ source, meta }) => [source, meta.outcome]),
      [["quit-trace", "clean"]],
    );
  },
);

test(
  "tries again at a second launch while it still says why it couldn't start",
  { skip: process.platform !== "linux" && "the dialog's stand-in is Linux's" },
  async (t) => {
    const folder = temporaryFolder();
    const [opened, again] = ["opened", "again"].map((name) => path.join(folder, name));
    // The first message stays open until there is a second one.
    const zenity = `#!/bin/sh
      [ -e "${opened}" ] && exec touch "${again}"
      touch "${opened}"
      while [ -d "${folder}" ] && [ ! -e "${again}" ]; do sleep 0.1; done`;
    writeFileSync(path.join(folder, "zenity"), zenity, { mode: 0o755 });
    // `/bin/false` ends at once with an error, so the application has a browser to start but can
    // never succeed with it.
    const env = {
      ...process.env,
      PATH: `${folder}:${process.env.PATH}`,
      ZUDERUD_EVIDUV_DATA: path.join(folder, "data"),
      ZUDERUD_EVIDUV_BROWSER: "/bin/false",
    };
    const launch = () => spawn(process.execPath, [path.join("dist", MAIN)], { env });
    const first = launch();
    t.after(() => first.kill("SIGKILL"));
    // The second launch must not come earlier, since the case under test is a launch during the
    // open message.
    await until("the message is open", () => existsSync(opened!));
    // Listening begins before the second launch, because the first process may end while the test
    // still polls for the marker, and `once` doesn't report an event that has passed.
    const ended = once(first, "exit");
    launch();
    await until("the application has tried again", () => existsSync(again!));
    // The second try fails as well, so the application ends by itself with the code of a failed
    // start.
    assert.deepEqual(await ended, [1, null]);
  },
);

test(
  "never makes the window larger than a small screen",
  { skip: process.platform !== "linux" && "the small screen is Linux's" },
  async (t) => {
    // With `-displayfd 1` the server chooses a free display number itself and writes it to its
    // standard output, so parallel tests can't collide on a fixed one.
    const args = ["-displayfd", "1", "-screen", "0", "1093x574x24", "-nolisten", "tcp"];
    const screen = spawn("Xvfb", args, { stdio: ["ignore", "pipe", "ignore"] });
    t.after(() => screen.kill());
    // The number is written once the server accepts connections, so this also waits until it is
    // ready. An output of `99` and a line break becomes the display `:99`.
    const [number] = (await once(screen.stdout, "data")) as [Buffer];
    const env = { DISPLAY: `:${String(number).trim()}` };
    const { page } = await startApplication(t, { env });
    // The window fills the height of the screen, 574, and goes no further.
    await page.waitForFunction(() => outerHeight === 574);
    const session = await page.createCDPSession();
    const { windowId } = await session.send("Browser.getWindowForTarget");
    const bounds = { width: 700, height: 500 };
    await session.send("Browser.setWindowBounds", { windowId, bounds });
    // The smaller width has to be seen first. Otherwise the next wait could be satisfied by the
    // width from before the change, and it would prove nothing.
    await page.waitForFunction(() => outerWidth === 700);
    // Nothing in the test asks for 960, so it is the application that widens the window again. On
    // this screen the height must then still stop at 574, although 500 was requested.
    await page.waitForFunction(() => outerWidth === 960);
    assert.equal(await page.evaluate(() => outerHeight), 574);
  },
);

test("a module that fails to load disables only its own feature", async (t) => {
  const copy = copyApplication();
  // The second failure isn't logged, since that module is loaded only for a swap.
  for (const module of ["updater/updater.js", "swap/wallet-connect/session.js"]) {
    writeFileSync(path.join(copy, "app/main", module), 'throw new Error("broken on purpose");');
  }
  const app = await startApplication(t, { command: [path.join(copy, MAIN)] });
  assert.match(app.page.url(), /get-started\.html$/);
  await app.quit();
  // The order matters: the updater's failure comes first and the shutdown directly after it. An
  // entry about the other broken module would take the second place and fail the last check.
  const [failure, quit] = readCrashLog(app);
  assert.deepEqual(
    [failure?.source, failure?.error?.message, failure?.meta],
    ["require-failed", "broken on purpose", { label: "updater", mod: "./updater" }],
  );
  assert.equal(quit?.source, "quit-trace");
});

test("the crash log says what a page threw and where, but holds no secrets and isn't flooded", async (t) => {
  const copy = copyApplication();
  const script = path.join(copy, "app/renderer/start/get-started.js");
  // A secret that a page might carry into an error message. One of its words, "sausage", is
  // searched for at the end.
  const seed = "Legal winner thank year wave sausage worth useful legal winner thank yellow";
  writeFileSync(
    script,
    `setTimeout(function start() { throw new TypeError("no such wallet"); });
    Promise.reject(new Error("nobody listens"));
    Promise.reject("not a phrase: ${seed}");
    setTimeout(() => JSON.parse("hunter2"));
    for (let round = 1; round <= 1000; round++) {
      setTimeout(() => { throw new Error("failed in round " + round); });
    }
    setTimeout(() => { document.title = "done"; }, 100);`,
  );
  const app = await startApplication(t, { command: [path.join(copy, MAIN)] });
  // The title changes 100 ms after the script has run, when the timers without a delay have
  // already thrown.
  await app.page.waitForFunction(() => document.title === "done");
  await app.quit();

  const entries = readCrashLog(app).filter(({ source }) => source === "renderer");
  // The first list holds the errors of the loop, the second the four single ones.
  const [inLoop, single] = [true, false].map((isInLoop) =>
    entries.filter(({ error }) => error!.message.includes("in round") === isInLoop),
  );
  // Sorted, so that the order in which timers and rejections are reported doesn't matter. The
  // SyntaxError is there because the engine quotes the text that it couldn't parse, and that text
  // may be a password.
  assert.deepEqual(single!.map(({ error }) => [error!.kind, error!.message]).sort(), [
    ["unhandledrejection", "Uncaught (in promise) Error: nobody listens"],
    ["unhandledrejection", "Uncaught (in promise) not a phrase: [redacted]"],
    ["window.error", "Uncaught SyntaxError: Unexpected token [redacted] is not valid JSON"],
    ["window.error", "Uncaught TypeError: no such wallet"],
  ]);
  const thrown = single!.find(({ error }) => error!.message.endsWith("no such wallet"))!;
  // The script throws this error on its first line, in a function with a name, so that both can be
  // found again here. Moving that statement in the script changes the expected line number.
  const { filename, lineno, stack } = thrown.error!;
  assert.deepEqual([filename, lineno], [pathToFileURL(script).href, 1]);
  assert.match(String(stack), /\n {4}at start \(file:.*get-started\.js:1:\d+\)/);
  assert.match(String(thrown.meta.senderFrameUrl), /get-started\.html$/);
  // Of 1000 errors only ten are logged: the first without a count, then the 2nd, 4th, 8th and so
  // on up to the 512th. The next would be the 1024th. The messages differ in their round number,
  // so errors are counted together even when their texts aren't identical.
  assert.deepEqual(
    inLoop!.map(({ meta }) => meta.count),
    [undefined, 2, 4, 8, 16, 32, 64, 128, 256, 512],
  );
  // What the application printed is searched too, since a secret could escape there as well as in
  // the log.
  assert.doesNotMatch(JSON.stringify(entries) + app.output, /sausage|hunter2/i);
});

test("a launch during the shutdown starts the application again after it", async (t) => {
  const copy = copyApplication();
  // Lies beside the copy, not in it. The plug-in's import of
  // `../../application/app/shell/index.js` relies on this, and on the copy's folder being called
  // `application`.
  const plugin = path.join(copy, "../plugins/late");
  mkdirSync(plugin, { recursive: true });
  // `main` names the module that is written below, and `name` has to agree with the entry in
  // `enabledPlugins`.
  const manifest = { name: "late", version: "1.0.0", ipcNamespace: "late", main: "main.mjs" };
  writeFileSync(path.join(plugin, "plugin.json"), JSON.stringify(manifest));
  // Requesting the lock is what a second launch does. The second start quits by itself, since the test
  // has no access to it.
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
  // In the first start the plug-in creates `started` and returns a function that requests the
  // lock, for the application to call as it shuts down. The second start finds `started`, so it
  // quits immediately and leaves `started-again` as its process exits.
  const app = await startApplication(t, {
    command: [path.join(copy, MAIN)],
    config: { enabledPlugins: ["late"] },
  });
  assert.equal(await app.quit(), 0);

  const startedAgain = path.join(app.userDataFolder, "started-again");
  // The first process has ended by now, and nothing here holds the second one, so its marker file
  // is the sign that it has finished too. Only then is the log complete, with one clean shutdown
  // for each start.
  await until("the second start has ended", () => existsSync(startedAgain));
  assert.deepEqual(
    readCrashLog(app).map(({ source, meta }) => [source, meta.outcome]),
    [
      ["quit-trace", "clean"],
      ["quit-trace", "clean"],
    ],
  );
});

/** The browser's own log of its connections. */
interface NetLog {
  /**
   * Events carry only a number for their type, and this table gives the number for each name.
   */
  constants: { logEventTypes: Record<string, number> };
  events: { type: number; params?: { host?: string; address?: string } }[];
}

/**
 * `false` lets the test run, while a string skips it and is shown as the reason.
 */
const skip = process.platform === "win32" && "the browser's stand-in is a shell script";

test("the browser connects only to what its page may reach", { skip }, async (t) => {
  const folder = temporaryFolder();
  const log = path.join(folder, "net-log.json");
  const browser = path.join(folder, "browser");
  // The browser logs the names that it looks up, but no real server may get the request.
  const rule = `MAP ${new URL(ZANO_EXPLORER_URL).host} explorer.invalid`;
  const switches = `--log-net-log="${log}" --host-resolver-rules="${rule}"`;
  // The application starts this script as its browser. `exec` puts the real browser in the shell's
  // place, so the application's child process is the browser itself, and `"$@"` hands on the
  // switches that the application chose.
  writeFileSync(browser, `#!/bin/sh\nexec "${findBrowser()}" ${switches} "$@"\n`);
  chmodSync(browser, 0o755);
  const app = await startApplication(t, {
    config: { _networkSelectionSeen: true },
    env: { ZUDERUD_EVIDUV_BROWSER: browser },
  });
  // The request is bound to fail, since names under `.invalid` never resolve. The error is caught
  // in the page because only the attempt matters.
  await app.page.evaluate((url) => fetch(url).catch(() => {}), ZANO_EXPLORER_URL);
  // The browser completes its log when it closes, so the file can be parsed only after this.
  assert.equal(await app.quit(), 0);

  const { constants, events } = JSON.parse(readFileSync(log, "utf8")) as NetLog;
  // Returns the different values of one parameter among the events of one type, and leaves out
  // events that lack it.
  const read = (name: string, key: "host" | "address") => {
    const type = constants.logEventTypes[name];
    // Without this check a renamed event type would match no event, and the expectation below that
    // nothing was contacted would hold without testing anything.
    assert.ok(type, `the browser no longer logs ${name}`);
    const values = events.flatMap(({ type: other, params }) =>
      other === type && params?.[key] ? [params[key]] : [],
    );
    return [...new Set(values)];
  };
  // The complete list is compared, so a lookup of any other host fails the test, as does a missing
  // one for the explorer.
  assert.deepEqual(read("HOST_RESOLVER_MANAGER_JOB", "host"), ["https://explorer.invalid"]);
  // The browser is given a proxy that doesn't exist, and the system sends nothing to its address.
  const contacted = read("TCP_CONNECT_ATTEMPT", "address");
  assert.deepEqual(
    contacted.filter((address) => address !== "255.255.255.255:1"),
    [],
  );
});

test("starts despite what a power failure left in the browser's profile", { skip }, async (t) => {
  // Runs in the application's own process before its main module, and so creates the remains just
  // in time: an empty preferences file and a profile lock that names another computer. The
  // browser's path is converted to JSON twice, once for the content of the file and once to make
  // that content a literal in this script.
  const prepare = `
    import { mkdirSync, symlinkSync, writeFileSync } from "node:fs";
    const userData = process.env.ZUDERUD_EVIDUV_DATA + "/ZuderudEviduvDev";
    const profile = userData + "/Browser";
    mkdirSync(profile + "/Default", { recursive: true });
    writeFileSync(userData + "/last-browser", ${JSON.stringify(JSON.stringify(findBrowsers()[0]))});
    writeFileSync(profile + "/Default/Preferences", "");
    symlinkSync("former-name-1", profile + "/SingletonLock");`;
  // `--import` accepts a module as a data URL, which saves a file. The encoding keeps line breaks
  // and quotes intact.
  const before = `data:text/javascript,${encodeURIComponent(prepare)}`;
  // A fresh home folder, so whatever is found in it later was written during this test.
  const home = temporaryFolder();
  const app = await startApplication(t, {
    command: ["--import", before, path.join("dist", MAIN)],
    env: { HOME: home, XDG_CONFIG_HOME: home },
  });
  assert.match(app.page.url(), /get-started\.html$/);

  // A page that crashes now writes its memory dump to the application's folder, not among the user's files.
  void app.page.goto("chrome://crash").catch(() => {});
  const dumps = path.join(app.userDataFolder, "Browser/Crash Dumps/pending");
  // The folder may not exist before the first dump, which counts as none.
  const countDumps = () =>
    existsSync(dumps) ? readdirSync(dumps).filter((name) => name.endsWith(".dmp")).length : 0;
  // Looking through the home folder before a dump exists would find nothing and prove nothing.
  await until("the browser has written a dump", () => countDumps() > 0);
  const files = readdirSync(home, { recursive: true, encoding: "utf8" });
  assert.deepEqual(
    files.filter((name) => /crash|\.dmp$/i.test(name)),
    [],
  );
});

test(
  "starts again on a full disk, so that the user still sees their balance and seed phrase",
  { skip: process.platform !== "linux" && "the full disk's stand-in is Linux's" },
  async (t) => {
    const dataFolder = temporaryFolder();
    const config = { theme: "dark" };
    // A complete first start creates the profile and the configuration that the second one finds.
    await (await startApplication(t, { dataFolder, config })).quit();
    const profile = path.join(dataFolder, "ZuderudEviduvDev/Browser");
    for (const name of [
      "Default/Preferences.new",
      "Local State.new",
      "themes/ApplicationWindow/gtk-3.0/gtk.css",
    ]) {
      // A link can't be created where a file already exists, and the file may also be absent,
      // hence `force`. Opening one of these names now leads to `/dev/full`, where every write
      // fails as it does on a full disk. The parent folders must come from the first start, since
      // `symlinkSync` creates none.
      rmSync(path.join(profile, name), { force: true });
      symlinkSync("/dev/full", path.join(profile, name));
    }
    const app = await startApplication(t, { dataFolder });
    assert.match(app.page.url(), /get-started\.html$/);
  },
);

test(
  "says that the disk is full when that prevents the first start",
  { skip: process.platform !== "linux" && "the full disk's stand-in is Linux's" },
  async () => {
    const folder = temporaryFolder();
    const log = path.join(folder, "log");
    const zenity = `#!/bin/sh\nprintf '%s\\n' "$@" > "${log}"\n`;
    writeFileSync(path.join(folder, "zenity"), zenity, { mode: 0o755 });
    const userData = path.join(folder, "ZuderudEviduvDev");
    // The folder has to exist before the application's first start, so that the link can wait in
    // it.
    mkdirSync(userData);
    symlinkSync("/dev/full", path.join(userData, "last-browser.new"));
    const env = {
      ...process.env,
      PATH: `${folder}:${process.env.PATH}`,
      ZUDERUD_EVIDUV_DATA: folder,
    };
    // Spawned directly, since this start ends with a message and never reaches a page.
    const launch = spawn(process.execPath, [path.join("dist", MAIN)], { env });
    assert.deepEqual(await once(launch, "exit"), [1, null]);
    assert.match(readFileSync(log, "utf8"), /^--text=The disk is full\./m);
  },
);
