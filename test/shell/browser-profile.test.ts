/*
 * Calls prepareProfile on a temporary folder and checks what it leaves there: the Preferences
 * file, the crash folder and the links that form the browser's lock. The hooks create and remove
 * the folder around each test and share it through one variable, so these tests can't run at the
 * same time. For the lock, a real server on a socket plays the running browser.
 */
import assert from "node:assert/strict";
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from "node:fs";
import fsPromises from "node:fs/promises";
import { syncBuiltinESMExports } from "node:module";
import net from "node:net";
import os from "node:os";
import path from "node:path";
import { once } from "node:events";
import { afterEach, beforeEach, test } from "node:test";
import { getCrashFolder, prepareProfile } from "../../app/shell/browser-profile.js";

let profile: string;

beforeEach(() => {
  profile = mkdtempSync(path.join(os.tmpdir(), "zuderud-eviduv-test-"));
});
afterEach(() => rmSync(profile, { recursive: true }));

interface Preferences {
  credentials_enable_service: boolean;
  profile: { password_manager_enabled: boolean; name?: string };
  zoom?: number;
}

test("sets the application's preferences at every start, and keeps the browser's own", async () => {
  const file = path.join(profile, "Default", "Preferences");
  const saved = { credentials_enable_service: true, profile: { name: "Me" }, zoom: 2 };
  // These stand for no file, an empty one, one that was cut off, and valid JSON without a usable
  // object. The order matters: the first round creates the Default folder into which the later
  // ones write, and the saved preferences come last because they are read again after the loop.
  const contents = [undefined, "", '{"profile":{"na', "[]", "null", '{"profile":null}'];
  for (const content of [...contents, JSON.stringify(saved)]) {
    if (content !== undefined) writeFileSync(file, content);
    await prepareProfile(profile);
    const preferences = JSON.parse(readFileSync(file, "utf8")) as Preferences;
    assert.equal(preferences.credentials_enable_service, false, content);
    assert.equal(preferences.profile.password_manager_enabled, false, content);
  }
  const { profile: section, zoom } = JSON.parse(readFileSync(file, "utf8")) as Preferences;
  assert.deepEqual([section.name, zoom], ["Me", 2]);
  // Nothing else, such as a temporary file, may stay beside the preferences.
  assert.deepEqual(readdirSync(path.dirname(file)), ["Preferences"]);
});

test("deletes memory dumps at the next start", async () => {
  // The inner folder makes sure that a folder with content is deleted too.
  mkdirSync(path.join(getCrashFolder(profile), "pending"), { recursive: true });
  await prepareProfile(profile);
  assert.equal(existsSync(getCrashFolder(profile)), false);
});

test("a memory dump that another program holds doesn't stop the start", async (t) => {
  mkdirSync(getCrashFolder(profile), { recursive: true });
  const { mock } = t.mock.method(fsPromises, "rm", async () => {
    throw Object.assign(new Error("held"), { code: "EBUSY" });
  });
  // Named imports of a built-in module keep the real function until this copies the mocked one
  // into them.
  syncBuiltinESMExports();
  // Restoring the mock alone would leave the fake in the named exports, so they are synchronised
  // once more.
  t.after(() => {
    mock.restore();
    syncBuiltinESMExports();
  });
  await prepareProfile(profile);
  // The one call proves that the failure was met, and that it wasn't tried again.
  assert.equal(mock.callCount(), 1);
});

/**
 * On other systems this is false, so the test runs; on Windows the text is the reason shown for
 * skipping it.
 */
const skip = process.platform === "win32" && "the browser's lock is no file there";

test(
  "removes the browser's lock if its host had another name and its process is dead",
  { skip },
  async (t) => {
    const socket = path.join(profile, "socket");
    // The first link's target joins host and process number. Old links are removed first because
    // symlinkSync fails if the path exists.
    const lock = (host: string) => {
      for (const [name, target] of [
        ["SingletonLock", `${host}-${process.pid}`],
        ["SingletonSocket", socket],
        ["SingletonCookie", "123"],
      ] as const) {
        rmSync(path.join(profile, name), { force: true });
        symlinkSync(target, path.join(profile, name));
      }
    };
    const countLocks = () =>
      readdirSync(profile).filter((name) => name.startsWith("Singleton")).length;

    lock(os.hostname());
    await prepareProfile(profile);
    assert.equal(countLocks(), 3, "a lock of this host is the browser's to judge");

    // The process number is still that of a living process, this one, but it says nothing under
    // another host's name. As nobody listens on the socket, all three links go.
    lock("old-name");
    await prepareProfile(profile);
    assert.equal(countLocks(), 0);

    // Now something accepts connections at the link's target, which is what keeps the lock despite
    // the foreign host name. Connections are dropped at once so that they don't delay closing the
    // server.
    const browser = net.createServer((connection) => connection.destroy()).listen(socket);
    t.after(() => browser.close());
    await once(browser, "listening");
    lock("old-name");
    await prepareProfile(profile);
    assert.equal(countLocks(), 3, "the host got its new name while the browser runs");
  },
);
