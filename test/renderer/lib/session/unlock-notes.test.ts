/*
 * Checks the notes about weakened protection twice: as plain text from unlockNotesFor in Node, and
 * as paragraphs that showUnlockNotes puts into a page. The page test goes from a configuration
 * that can't be read, to one that is read, to one that is announced as a change.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import type { WindowConfiguration } from "../../../../app/contract/records/configuration.js";
import { unlockNotesFor } from "../../../../app/renderer/lib/session/unlock-notes.js";
import type * as pageModule from "../../../../app/renderer/lib/session/unlock-notes.js";
import { loadModule, openPage } from "../../../support/renderer.js";

declare const unlockNotes: typeof pageModule;

test("names only settings that lower the protection", () => {
  // The place is empty on the Zano page itself; on another network's page it says where the
  // setting is found.
  const spend = (place: string) =>
    `“Confirm password to send” is off${place}: sending from this wallet does not ask for your password.`;
  // null stands for a configuration that isn't known and gives no note, and neither does a setting
  // that is missing from a known one.
  assert.deepEqual(unlockNotesFor(null, "zano"), []);
  assert.deepEqual(unlockNotesFor({ crossChainUnlock: "never", spendConfirm: true }, "zano"), []);
  assert.deepEqual(unlockNotesFor({ spendConfirm: false }, "zano"), [spend("")]);
  const both = unlockNotesFor({ crossChainUnlock: "session", spendConfirm: false }, "monero");
  assert.equal(both.length, 2);
  assert.match(both[0]!, /^“Keep unlocked across networks” is on: /);
  assert.equal(both[1], spend(" (set in Settings on the Zano network)"));
});

test("each prompt shows the current settings, and nothing if they can't be read", async () => {
  const page = await openPage("start/get-started.html");
  await loadModule(page, "lib/session/unlock-notes.ts", "unlockNotes");
  const seen = await page.evaluate(async () => {
    document.body.innerHTML = `<div id="unlockNotes" hidden></div>`;
    const notes = document.getElementById("unlockNotes")!;
    // Does nothing until the module registers its listener through onConfigChange.
    let configure: (config: Partial<WindowConfiguration>) => void = () => {};
    let answer = () => Promise.reject<object>(new Error("No configuration"));
    const bridge = {
      // Looks answer up at each call, so replacing the variable changes what the next read gets.
      configGet: () => answer(),
      onConfigChange: (listener: typeof configure) => void (configure = listener),
    };
    Object.assign(globalThis, { zano: bridge });
    const show = async () => {
      await unlockNotes.showUnlockNotes({ chain: "zano" });
      // The number of notes, and whether their container is hidden, which it must be when there
      // are none.
      return [notes.querySelectorAll("p.unlockNote").length, notes.hidden];
    };
    const failed = await show();
    answer = () => Promise.resolve({ spendConfirm: false });
    const first = await show();
    // configGet would still answer with spendConfirm alone, so the second note can come only from
    // this announced change.
    configure({ spendConfirm: false, crossChainUnlock: "session" });
    return [failed, first, await show()];
  });
  assert.deepEqual(seen, [
    [0, true],
    [1, false],
    [2, false],
  ]);
});
