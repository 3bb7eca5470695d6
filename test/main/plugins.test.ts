/*
 * Writes small plug-ins to a temporary folder, runs the app's loader over them and talks to it
 * through the same requests that a page sends. `createLoader` writes the files, enables the
 * plug-ins in the config and builds the loader; `startLoader` also waits until loading is over,
 * after which `invoke` reaches the plug-ins' handlers. The config, the request handlers and the
 * wallet session are shared by the whole process, so the handlers are removed after each test that
 * creates a loader. The last test needs none of this and compares version numbers.
 */
import { dataFolder } from "../support/data-folder.js";
import assert from "node:assert/strict";
import { mkdirSync, mkdtempSync, writeFileSync } from "node:fs";
import path from "node:path";
import { test, type TestContext } from "node:test";
import { setImmediate as turn } from "node:timers/promises";
import { pathToFileURL } from "node:url";
import { getConfig, setConfig } from "../../app/main/config/config.js";
import type { ZanoBackend } from "../../app/main/plugins/context.js";
import { createPluginLoader } from "../../app/main/plugins/loader.js";
import { semverCompare } from "../../app/main/updater/semver-compare.js";
import { clearGrants, grant, recordPassword } from "../../app/main/wallets/wallet-session.js";
import { desktop } from "../../app/shell/index.js";
import { request } from "../support/request.js";

/**
 * What a test may set for one plug-in. With nothing set, it gets a valid manifest and a `register`
 * that does nothing.
 */
interface PluginFiles {
  manifest?: object;
  /** The body of `register`. */
  register?: string;
  /** The whole main entry, in place of one that exports `register`. */
  code?: string;
}

const noBackend: ZanoBackend = {
  isManagedProcessRunning: () => false,
  walletRpcCall: () => Promise.reject(new Error("No Zano wallet backend is running.")),
};

/** Creates a loader for a folder with these plug-ins, all of them enabled. */
function createLoader(
  t: TestContext,
  plugins: Record<string, PluginFiles>,
  zano: ZanoBackend = noBackend,
) {
  // Loading reports to the console, also about the failures that these tests provoke. The mocks
  // end with the test.
  for (const method of ["info", "error"] as const) t.mock.method(console, method, () => {});
  const folder = mkdtempSync(path.join(dataFolder, "plugins-"));
  for (const [name, { manifest, register = "", code }] of Object.entries(plugins)) {
    const pluginFolder = path.join(folder, name);
    // The test's manifest comes last and so replaces single defaults: `{ ipcNamespace: "sums" }`
    // for "adder" leaves the name "adder" and the main entry as they are.
    const about = { name, version: "1.0.0", ipcNamespace: name, main: "main.mjs", ...manifest };
    mkdirSync(pluginFolder);
    writeFileSync(path.join(pluginFolder, "plugin.json"), JSON.stringify(about));
    // The body becomes the text of a separate module. It can use `context` and globals, but no
    // variable of the test around it, which is why some tests below put objects on `globalThis`.
    const entry = code ?? `export async function register(context) { ${register} }`;
    writeFileSync(path.join(pluginFolder, "main.mjs"), entry);
  }
  setConfig({ enabledPlugins: Object.keys(plugins) });
  // The handlers belong to the shared `desktop` object and would outlive this loader, so they have
  // to go before the next test creates its own.
  t.after(() => {
    for (const action of ["invoke", "list", "listAll", "setEnabled", "revealFolder"]) {
      desktop.requests.removeHandler(`plugin:${action}`);
    }
  });
  return { ...createPluginLoader({ folder, getZanoBackend: () => zano }), folder };
}

async function startLoader(...sources: Parameters<typeof createLoader>) {
  const loader = createLoader(...sources);
  await loader.init();
  return loader;
}

/**
 * Calls a plug-in as the Zano page would, since the request carries that page's address. The path
 * is resolved from the working directory, so the tests have to run from the project's root.
 */
function invoke(...args: unknown[]): Promise<unknown> {
  const frameUrl = pathToFileURL(path.resolve("app/renderer/zano/index.html")).href;
  return desktop.requests.answer("plugin:invoke", { frameUrl }, ...args);
}

test("a page reaches the handlers of an enabled plug-in, and only those", async (t) => {
  const { folder } = await startLoader(t, {
    adder: {
      manifest: { ipcNamespace: "sums", renderer: "page.js", nav: [{ id: "a", label: "Add" }] },
      register: `
        context.ipc.handle("add", (a, b) => a + b);
        context.ipc.handle("fail", () => { throw "out of numbers"; });`,
    },
  });
  // The channel starts with the manifest's namespace, not with the plug-in's name, which is
  // "adder".
  assert.equal(await invoke("sums:add", 2, 3), 5);
  // The plug-in throws a bare string, yet the page gets an error object with a message and the
  // channel.
  await assert.rejects(invoke("sums:fail"), { message: "out of numbers", channel: "sums:fail" });
  await assert.rejects(invoke("sums:subtract"), { message: "no handler for sums:subtract" });
  await assert.rejects(invoke(""), /channel must be a non-empty string/);

  const renderer = path.join(folder, "adder/page.js");
  // The manifest gives no display name, so the name takes its place, and the relative `renderer`
  // comes back as a full path.
  assert.deepEqual(await request("plugin:list"), [
    {
      name: "adder",
      version: "1.0.0",
      displayName: "adder",
      ipcNamespace: "sums",
      nav: [{ id: "a", label: "Add" }],
      renderer,
      rendererUrl: pathToFileURL(renderer).href,
    },
  ]);
});

test("a plug-in that can't be loaded says why and leaves nothing behind", async (t) => {
  // Each key is the plug-in's folder and name; `createLoader` ignores `phase` and `error`, which
  // hold the expected outcome. An empty phase marks the one plug-in that must load. It comes
  // before "b-second", which claims the same namespace and is therefore the one refused.
  const cases: Record<string, PluginFiles & { phase: string; error: RegExp }> = {
    "a-first": { phase: "", error: /^$/, register: `context.ipc.handle("ping", () => "pong");` },
    "b-second": {
      manifest: { ipcNamespace: "a-first" },
      phase: "manifest",
      error: /^duplicate ipcNamespace "a-first"$/,
    },
    demanding: {
      manifest: { minWalletVersion: "9000.1" },
      phase: "version-check",
      error: /^requires wallet >= 9000\.1, found /,
    },
    empty: {
      manifest: { main: "missing.mjs" },
      phase: "resolve",
      error: /^main entry not found: missing\.mjs$/,
    },
    broken: { code: `throw new Error("no fuel")`, phase: "require", error: /^no fuel$/ },
    mute: {
      code: "export const other = 1;",
      phase: "contract",
      error: /^does not export register\(\)$/,
    },
    halfway: {
      register: `
        context.ipc.handle("one", () => 1);
        context.ipc.handle("two", () => 2);
        context.ipc.handle("one", () => 3);`,
      phase: "register",
      error: /^ipc\.handle: duplicate handler for halfway:one$/,
    },
  };
  // The failures don't reject `init`; they are found in the list afterwards.
  await startLoader(t, cases);

  const listed = await request("plugin:listAll");
  assert.equal(listed.length, Object.keys(cases).length);
  for (const { name, loaded, loadError, loadErrorPhase } of listed) {
    const { phase, error } = cases[name]!;
    assert.equal(loadErrorPhase ?? "", phase, name);
    assert.match(loadError ?? "", error);
    assert.equal(loaded, phase === "", name);
  }
  // "two" was registered before the duplicate "one" made `register` throw, so the loader has to
  // take it back. The refusal of "b-second" must not take the handlers of "a-first" along, though
  // both name the same namespace.
  await assert.rejects(invoke("halfway:two"), /no handler/);
  assert.equal(await invoke("a-first:ping"), "pong");
});

test("ignores a folder with an invalid manifest", async (t) => {
  // In order: a name that differs from the folder's, a path that climbs out even though it leads
  // back to the same folder, an absolute path and an empty version. Unlike the failures in the
  // test above, these don't appear in the list at all.
  await startLoader(t, {
    renamed: { manifest: { name: "other" } },
    climbing: { manifest: { main: "../climbing/main.mjs" } },
    absolute: { manifest: { renderer: "/page.js" } },
    nameless: { manifest: { version: "" } },
  });
  assert.deepEqual(await request("plugin:listAll"), []);
});

test("enabling a plug-in is remembered and waits for the next start", async (t) => {
  await startLoader(t, { one: {}, two: {} });
  // Changes what is remembered but unloads nothing: below, "one" is no longer enabled and still
  // loaded.
  await request("plugin:setEnabled", { name: "one", enabled: false });
  const answer = await request("plugin:setEnabled", { name: "two", enabled: true });
  assert.deepEqual(answer, { name: "two", enabled: true, requiresRestart: true });
  // `hasData` goes by a folder in the user's data that bears the plug-in's name; one that holds
  // just an empty folder is enough.
  mkdirSync(path.join(desktop.getFolder("userData"), "two/notes"), { recursive: true });

  const states = (await request("plugin:listAll")).map(({ name, enabled, loaded, hasData }) => ({
    name,
    enabled,
    loaded,
    hasData,
  }));
  assert.deepEqual(states, [
    { name: "one", enabled: false, loaded: true, hasData: false },
    { name: "two", enabled: true, loaded: true, hasData: true },
  ]);
  // The async function turns an error that `request` throws at once into a rejection, which
  // `assert.rejects` can then compare with the pattern.
  await assert.rejects(
    async () => request("plugin:setEnabled", { name: "", enabled: true }),
    /plugin name required/,
  );
});

test("only turning a plug-in on needs a fresh confirmation of the Zano wallet's password", async (t) => {
  await startLoader(t, { books: {} });
  // Hides the imported `turn` within this test.
  const turn = async (enabled: boolean) => request("plugin:setEnabled", { name: "books", enabled });
  const wallet = { chain: "zano", walletFile: "/w/a.zan" } as const;
  const other = { chain: "bitcoin", walletFile: "/w/a.btcw" } as const;
  // Both passwords are known, but a grant is given for the Bitcoin wallet alone, so the refusal
  // below shows that another chain's confirmation doesn't count.
  for (const opened of [wallet, other]) recordPassword({ ...opened, password: "secret" });
  grant(other);

  await turn(false);
  await assert.rejects(turn(true), /^Error: authorization_required/);
  assert.deepEqual(getConfig().enabledPlugins, []);
  grant(wallet);
  await turn(true);
  // Without a grant, turning on still passes here because the plug-in is on already. The refusal
  // above came after it had been turned off.
  clearGrants();
  await turn(true);
  assert.deepEqual(getConfig().enabledPlugins, ["books"]);
});

test("a plug-in that never finishes loading can be turned off", async (t) => {
  // `init` isn't awaited because this `register` never settles. The requests below therefore have
  // to be answered while loading is still going on.
  void createLoader(t, { stuck: { register: "await new Promise(() => {});" } }).init();
  await request("plugin:setEnabled", { name: "stuck", enabled: false });
  const [stuck] = await request("plugin:listAll");
  assert.equal(stuck?.enabled, false);
});

test("a plug-in that isn't ready in time doesn't delay the others, and may finish later", async (t) => {
  // Mocks `setTimeout` alone; promises and `setImmediate` keep running, which importing the
  // plug-ins and `turn` rely on.
  t.mock.timers.enable({ apis: ["setTimeout"] });
  const slow = { begin() {}, finish() {} };
  Object.assign(globalThis, { slow });
  t.after(() => Reflect.deleteProperty(globalThis, "slow"));
  // `begin` becomes this promise's resolver, and the plug-in itself later sets `finish` to its
  // own, so that the test can tell when `register` runs and let it go on.
  const begun = new Promise<void>((resolve) => (slow.begin = resolve));
  const starting = startLoader(t, {
    "a-slow": {
      register: `
        slow.begin();
        await new Promise((resolve) => (slow.finish = resolve));
        context.ipc.handle("ping", () => "late");`,
    },
    "b-same": { manifest: { ipcNamespace: "a-slow" } },
    "c-quick": { register: `context.ipc.handle("ping", () => "pong");` },
  });
  // A tick moves just those timers that exist already. Before `register` runs, the loader's limit
  // may not be set yet, and the five seconds would be lost.
  await begun;
  t.mock.timers.tick(5000);
  await starting;
  assert.equal(await invoke("c-quick:ping"), "pong");
  const readErrors = async () =>
    (await request("plugin:listAll")).map(({ loaded, loadError }) => [loaded, loadError]);
  // "b-same" is refused although "a-slow" missed its time: a plug-in that is late keeps its
  // namespace, since it may still finish.
  const others = [
    [false, 'duplicate ipcNamespace "a-slow"'],
    [true, null],
  ];
  assert.deepEqual(await readErrors(), [[false, "it was not ready after 5 seconds"], ...others]);

  slow.finish();
  // Gives the rest of `register` and the loader's follow-up a turn of the event loop. After it,
  // the handler answers and the error is gone from the list.
  await turn();
  assert.equal(await invoke("a-slow:ping"), "late");
  assert.deepEqual(await readErrors(), [[true, null], ...others]);
});

test("a plug-in calls the running Zano wallet and is told when it starts and stops", async (t) => {
  const calls: unknown[] = [];
  // Answers "getbalance" with a result and other methods without one. The plug-in gets the bare
  // result in the first case and the whole answer in the second.
  const zano: ZanoBackend = {
    isManagedProcessRunning: () => true,
    async walletRpcCall(call) {
      calls.push(call);
      return call.method === "getbalance" ? { result: { balance: 7 } } : { id: 0 };
    },
  };
  const loader = await startLoader(
    t,
    {
      watcher: {
        register: `
          const heard = [];
          context.walletStateBus.on("running", () => { throw new Error("must not stop the others"); });
          context.walletStateBus.on("running", ({ status }) => heard.push(status));
          const leave = context.walletStateBus.on("stopped", ({ status }) => heard.push(status));
          context.ipc.handle("heard", () => heard);
          context.ipc.handle("leave", leave);
          context.ipc.handle("call", (...args) => context.wallet.rpc(...args));`,
      },
    },
    zano,
  );
  assert.deepEqual(await invoke("watcher:call", "getbalance", { a: 1 }), { balance: 7 });
  assert.deepEqual(await invoke("watcher:call", "store", undefined, { timeoutMs: 5 }), { id: 0 });
  // A call that names no time limit gets 15000 ms.
  assert.deepEqual(calls, [
    { method: "getbalance", params: { a: 1 }, timeoutMs: 15000 },
    { method: "store", params: undefined, timeoutMs: 5 },
  ]);

  // The second "running" in a row isn't passed on, so this round adds "running" and "stopped".
  // After `leave`, the next round adds "running" alone, as the listener for "stopped" is gone.
  for (const status of ["starting", "running", "running", "stopping", "stopped"]) {
    loader.broadcastWalletState(status);
  }
  await invoke("watcher:leave");
  for (const status of ["running", "stopped"]) loader.broadcastWalletState(status);
  assert.deepEqual(await invoke("watcher:heard"), ["running", "stopped", "running"]);
});

test("plug-ins shut down in reverse order, even after one that fails", async (t) => {
  const closed: string[] = [];
  const closing = { notePluginClosed: (name: string) => closed.push(name) };
  Object.assign(globalThis, closing);
  t.after(() => Reflect.deleteProperty(globalThis, "notePluginClosed"));
  // `register` may return a function, an async one, or an object with `shutdown`. The last must be
  // called as a method, because it reads its name from `this`.
  const loader = await startLoader(t, {
    one: { register: `return () => notePluginClosed("one");` },
    two: { register: `return async () => { notePluginClosed("two"); throw new Error("stuck"); };` },
    zed: { register: `return { name: "zed", shutdown() { notePluginClosed(this.name); } };` },
  });
  await loader.shutdown();
  // A second shutdown must not call the plug-ins again; the list would then hold more than three
  // names.
  await loader.shutdown();
  assert.deepEqual(closed, ["zed", "two", "one"]);
});

test("compares versions part by part", () => {
  // Parts are compared as numbers, so 14 is below 15 and 10 above 9. Missing parts count as 0, and
  // "1.x" ranks below "1.0.1".
  const cases: [string, string, number][] = [
    ["1.2", "1.2.0", 0],
    ["2.14.20", "2.15", -1],
    ["2.10", "2.9.9", 1],
    ["1.x", "1.0.1", -1],
    ["", "0", 0],
  ];
  for (const [a, b, expected] of cases) assert.equal(semverCompare(a, b), expected, `${a} ${b}`);
});
