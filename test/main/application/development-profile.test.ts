/*
 * Checks when a development profile in the temporary folder is moved to the data folder, and when
 * it has to stay. `createPlaces` builds both places under a fresh root and returns a function that
 * performs one start and reports which config is now in use and whether the old folder still
 * exists. The cases use real files, links, modes and volumes, so some are skipped where the system
 * can't provide them.
 */
import { dataFolder } from "../../support/data-folder.js";
import assert from "node:assert/strict";
import {
  chmodSync,
  chownSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from "node:fs";
import path from "node:path";
import { test } from "node:test";
import { useDevelopmentProfile } from "../../../app/main/application/development-profile.js";

const NAME = "ZuderudEviduvDev";

/** Creates a profile's old and current folder with these contents. Returns a function that starts with them. */
function createPlaces(contents: {
  /**
   * Becomes the text of `config.json`; without it, the folder isn't created.
   */
  old?: string;
  current?: string;
  /**
   * A process id for the lock in the old folder, so `old` has to be given too.
   */
  lockedBy?: number;
  /**
   * Runs last, when the folders and the lock are in place, to alter them before the start.
   */
  change?: (old: string, current: string) => void;
  temp?: string;
}) {
  const root = mkdtempSync(path.join(dataFolder, "places-"));
  const temp = contents.temp ?? path.join(root, "temp");
  const old = path.join(temp, NAME);
  const current = path.join(root, "data", NAME);
  for (const [folder, content] of [
    [old, contents.old],
    [current, contents.current],
  ] as const) {
    if (!content) continue;
    // Nobody but the owner gets access, so the plain cases pass the check that the looser modes
    // further down must fail.
    mkdirSync(folder, { recursive: true, mode: 0o700 });
    writeFileSync(path.join(folder, "config.json"), content);
  }
  // Chromium's lock on a profile is a link whose target reads host name, dash, process id. The
  // target is only text and needn't exist.
  if (contents.lockedBy)
    symlinkSync(`my-host-${contents.lockedBy}`, path.join(old, "SingletonLock"));
  contents.change?.(old, current);

  return (platform: NodeJS.Platform = "linux") => {
    let chosen = "";
    const getFolder = (name: string) => (name === "temp" ? temp : path.join(root, "data"));
    useDevelopmentProfile(
      { getFolder, setUserDataFolder: (folder) => (chosen = folder) },
      platform,
    );
    // The data folder is chosen in every case, even if the old profile stays where it is.
    assert.equal(chosen, current);
    const config = path.join(current, "config.json");
    return {
      config: existsSync(config) ? readFileSync(config, "utf8") : null,
      old: existsSync(old),
    };
  };
}

test("a profile left in the temporary folder is moved once, unless it is in use", () => {
  const gone = 2 ** 22 + 1; // Above the highest process id.
  assert.deepEqual(createPlaces({})(), { config: null, old: false });
  assert.deepEqual(createPlaces({ old: "old" })(), { config: "old", old: false });
  assert.deepEqual(createPlaces({ old: "old", lockedBy: gone })(), { config: "old", old: false });
  // This test's own process id belongs to a running process, so the lock counts; the one above
  // belongs to none, so that profile is moved.
  assert.deepEqual(createPlaces({ old: "old", lockedBy: process.pid })(), {
    config: null,
    old: true,
  });
  // A profile that is already in place wins and must not be overwritten by the old one.
  assert.deepEqual(createPlaces({ old: "old", current: "new" })(), { config: "new", old: true });
  assert.deepEqual(createPlaces({ old: "old" })("win32"), { config: null, old: true });
});

/**
 * False except on Windows, where it is the text that the test runner gives as the reason for
 * skipping.
 */
const skip = process.platform === "win32" && "the temporary folder is the user's own there";

test("leaves a profile alone that others could have put there", { skip }, (t) => {
  const untouched = { config: null, old: true };
  const link = (old: string) => {
    renameSync(old, `${old}-elsewhere`);
    symlinkSync(`${old}-elsewhere`, old);
  };
  assert.deepEqual(createPlaces({ old: "old", change: link })(), untouched);
  // Write access for others (0o702) or for the group (0o720) is enough on its own to leave the
  // profile alone.
  for (const mode of [0o702, 0o720]) {
    const open = (old: string) => chmodSync(old, mode);
    assert.deepEqual(createPlaces({ old: "old", change: open })(), untouched, mode.toString(8));
  }
  if (process.getuid?.() !== 0) return t.diagnostic("only root can make another account's folder");
  const giveAway = (old: string) => chownSync(old, 1, 1);
  assert.deepEqual(createPlaces({ old: "old", change: giveAway })(), untouched);
});

const OTHER_VOLUME = "/dev/shm";
/**
 * A rename can't cross volumes, so an interrupted copy can be tried only with two of them. Without
 * the second folder, this counts as one volume and the test is skipped.
 */
const isOneVolume =
  !existsSync(OTHER_VOLUME) || statSync(OTHER_VOLUME).dev === statSync(dataFolder).dev;

test("an interrupted move between volumes starts over", { skip: isOneVolume }, (t) => {
  const temp = mkdtempSync(path.join(OTHER_VOLUME, "zuderud-eviduv-test-"));
  t.after(() => rmSync(temp, { recursive: true }));
  // A leftover whose name carries a process id that can't be in use, as if its process had died
  // halfway.
  const part = `${NAME}.${2 ** 22 + 1}.tmp`;
  const places: string[] = [];
  const leavePart = (_old: string, current: string) => {
    // The root is created inside `createPlaces`, so this is how the test learns where the data
    // folder is.
    places.push(path.dirname(current));
    mkdirSync(path.join(path.dirname(current), part, "folder"), { recursive: true });
  };
  const { config } = createPlaces({ old: "old", temp, change: leavePart })();
  assert.equal(config, "old");
  // Only the finished profile remains: the leftover is gone, and the new move left none of its
  // own.
  assert.deepEqual(readdirSync(places[0]!), [NAME]);
});
