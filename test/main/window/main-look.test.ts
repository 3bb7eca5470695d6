/*
 * Puts one config.json after another into a temporary folder and checks the theme that
 * readMainLook finds there.
 */
import assert from "node:assert/strict";
import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import os from "node:os";
import path from "node:path";
import { test } from "node:test";
import { readMainLook } from "../../../app/main/window/main-look.js";

test("the first window has the chosen theme, or the system's without a readable choice", (t) => {
  const folder = mkdtempSync(path.join(os.tmpdir(), "main-look-"));
  t.after(() => rmSync(folder, { recursive: true }));
  const readTheme = () => readMainLook({ getFolder: () => folder }).theme;
  // This has to come before the loop, while there is no config.json yet.
  assert.equal(readTheme(), undefined);
  // The text cut off after "da" can't be parsed, and "null" parses but has no properties; neither
  // may throw.
  for (const [config, theme] of [
    ['{"theme":"dark"}', "dark"],
    ['{"theme":"light"}', "light"],
    ['{"theme":"system"}', undefined],
    ['{"theme":"da', undefined],
    ["null", undefined],
  ] as const) {
    writeFileSync(path.join(folder, "config.json"), config);
    assert.equal(readTheme(), theme, config);
  }
});
