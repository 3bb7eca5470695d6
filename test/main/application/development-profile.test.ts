import { dataFolder } from "../../support/data-folder.js";
import assert from "node:assert/strict";
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  symlinkSync,
  writeFileSync,
} from "node:fs";
import path from "node:path";
import { test } from "node:test";
import { useDevelopmentProfile } from "../../../app/main/application/development-profile.js";

const NAME = "ZuderudEviduvDev";

/** The two places of a profile, each holding what is given, and a start in them. */
function createPlaces(contents: { old?: string; current?: string; lockedBy?: number }) {
  const root = mkdtempSync(path.join(dataFolder, "places-"));
  const old = path.join(root, "temp", NAME);
  const current = path.join(root, "data", NAME);
  for (const [folder, content] of [
    [old, contents.old],
    [current, contents.current],
  ] as const) {
    if (!content) continue;
    mkdirSync(folder, { recursive: true });
    writeFileSync(path.join(folder, "config.json"), content);
  }
  if (contents.lockedBy)
    symlinkSync(`my-host-${contents.lockedBy}`, path.join(old, "SingletonLock"));

  return (platform: NodeJS.Platform = "linux") => {
    let chosen = "";
    const getFolder = (name: string) => path.join(root, name === "temp" ? "temp" : "data");
    useDevelopmentProfile(
      { getFolder, setUserDataFolder: (folder) => (chosen = folder) },
      platform,
    );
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
  assert.deepEqual(createPlaces({ old: "old", lockedBy: process.pid })(), {
    config: null,
    old: true,
  });
  assert.deepEqual(createPlaces({ old: "old", current: "new" })(), { config: "new", old: true });
  assert.deepEqual(createPlaces({ old: "old" })("win32"), { config: null, old: true });
});
