/*
 * Prepares a temporary profile for each theme in turn and follows the returned environment to the
 * style sheet that it points to, which must contain the theme's background colour.
 */
import assert from "node:assert/strict";
import { mkdtempSync, readFileSync, rmSync } from "node:fs";
import os from "node:os";
import path from "node:path";
import { test } from "node:test";
import { prepareWindowColour } from "../../app/shell/window-colour.js";

const backgroundColors = { dark: "#010203", light: "#fafbfc" };
const skip = process.platform !== "linux";

test("gives the browser a theme in the window's colour", { skip }, async (t) => {
  const profile = mkdtempSync(path.join(os.tmpdir(), "window-colour-"));
  t.after(() => rmSync(profile, { recursive: true }));
  for (const theme of ["dark", "light"] as const) {
    const env = await prepareWindowColour(profile, { theme, backgroundColors });
    // The variable is a list separated by colons, and the folder with the theme has to come first
    // to be found before the system's.
    const [folder] = env.XDG_DATA_DIRS!.split(":");
    const sheet = path.join(folder!, "themes", env.GTK_THEME!, "gtk-3.0/gtk.css");
    assert.match(readFileSync(sheet, "utf8"), new RegExp(`background: ${backgroundColors[theme]}`));
  }
});
