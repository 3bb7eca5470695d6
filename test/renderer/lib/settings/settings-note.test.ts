/*
 * Checks in a browser page that a note written into a settings row appears there as plain text,
 * and that clearing hides the notes and takes the problem mark off them.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import type * as pageModule from "../../../../app/renderer/lib/settings/settings-note.js";
import { loadModule, openPage } from "../../../support/renderer.js";

declare const settingsNote: typeof pageModule;

test("a row shows the result of a choice until the next view opens", async () => {
  const page = await openPage("start/get-started.html");
  await loadModule(page, "lib/settings/settings-note.ts", "settingsNote");
  const seen = await page.evaluate(() => {
    const { sayInRow, clearRowNotes } = settingsNote;
    document.body.innerHTML = `<p id="crossChainNote" hidden></p><p id="companionNote" hidden></p>`;
    // A hidden note reads as an empty string, so a class left behind on a hidden row shows only in
    // the count of .problem elements.
    const look = () =>
      [...document.querySelectorAll("p")].map((note) =>
        note.hidden ? "" : `${note.className}: ${note.textContent}`,
      );
    sayInRow("crossChainNote", "<b>Not</b> changed", { problem: true });
    sayInRow("companionNote", "On");
    const shown = look();
    clearRowNotes();
    return [shown, look(), document.querySelectorAll(".problem").length];
  });
  assert.deepEqual(seen, [["problem: <b>Not</b> changed", ": On"], ["", ""], 0]);
});
