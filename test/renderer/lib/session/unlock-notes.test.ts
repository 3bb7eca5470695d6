import assert from "node:assert/strict";
import { test } from "node:test";
import type { WindowConfiguration } from "../../../../app/bridge/records/configuration.js";
import { unlockNotesFor } from "../../../../app/renderer/lib/session/unlock-notes.js";
import type * as pageModule from "../../../../app/renderer/lib/session/unlock-notes.js";
import { loadModule, openPage } from "../../../support/renderer.js";

declare const unlockNotes: typeof pageModule;

test("only settings that lower the protection are named", () => {
  const spend = (place: string) =>
    `“Confirm password to send” is off${place}: sending from this wallet does not ask for your password.`;
  assert.deepEqual(unlockNotesFor(null, "zano"), []);
  assert.deepEqual(unlockNotesFor({ crossChainUnlock: "never", spendConfirm: true }, "zano"), []);
  assert.deepEqual(unlockNotesFor({ spendConfirm: false }, "zano"), [spend("")]);
  const both = unlockNotesFor({ crossChainUnlock: "session", spendConfirm: false }, "monero");
  assert.equal(both.length, 2);
  assert.match(both[0]!, /^“Keep unlocked across networks” is on: /);
  assert.equal(both[1], spend(" (set in Settings on the Zano network)"));
});

test("the newest showing decides what is there, and a failed reading shows nothing", async () => {
  const page = await openPage("start/get-started.html");
  await loadModule(page, "lib/session/unlock-notes.ts", "unlockNotes");
  const seen = await page.evaluate(async () => {
    document.body.innerHTML = `<div id="unlockNotes" hidden></div>`;
    const notes = document.getElementById("unlockNotes")!;
    const look = () => [notes.querySelectorAll("p.unlockNote").length, notes.hidden];
    const answers: ((config: Partial<WindowConfiguration> | Promise<never>) => void)[] = [];
    const configGet = () => new Promise((resolve) => answers.push(resolve));
    Object.assign(globalThis, { zano: { configGet } });
    const show = () => unlockNotes.showUnlockNotes({ chain: "zano" });

    const showings = [show(), show()];
    answers[1]!({ spendConfirm: false });
    await showings[1];
    answers[0]!({ spendConfirm: false, crossChainUnlock: "session" });
    await showings[0];
    const newest = look();

    const failed = show();
    answers[2]!(Promise.reject(new Error("No configuration")));
    await failed;
    return [newest, look()];
  });
  assert.deepEqual(seen, [
    [1, false],
    [0, true],
  ]);
});
