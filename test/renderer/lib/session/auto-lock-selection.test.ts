// Which changes of the selection count as a user's activity, in a real browser.
import assert from "node:assert/strict";
import { test } from "node:test";
import type * as autoLockModule from "../../../../app/renderer/lib/session/auto-lock.js";
import { loadModule, openPage } from "../../../support/renderer.js";

/**
 * loadModule puts the module on the page under this name, for the callbacks that run there.
 */
declare const autoLock: typeof autoLockModule;

/**
 * Puppeteer sends each change to the page as source text, so it can use page globals but nothing
 * from this module's scope.
 */
const CASES: Record<string, { change: () => void; isActivity: boolean }> = {
  "a screen reader that moves through the text": {
    change: () => getSelection()!.collapse(document.querySelector("p")!.firstChild, 3),
    isActivity: true,
  },
  "a script that fills in the focused field": {
    change: () => (document.querySelector("input")!.value = "0.25"),
    isActivity: false,
  },
  "a script that selects a field's text": {
    change: () => document.querySelector("input")!.select(),
    isActivity: false,
  },
};

for (const [name, { change, isActivity }] of Object.entries(CASES)) {
  test(`${name} ${isActivity ? "keeps" : "doesn't keep"} the wallet open`, async () => {
    const page = await openPage("start/get-started.html", { isStill: true });
    await loadModule(page, "lib/session/auto-lock.ts", "autoLock");
    await page.evaluate(async () => {
      document.body.innerHTML = `<p>Received 0.5 BTC</p><input value="0.5">`;
      document.querySelector("input")!.focus();
      // Focusing a field can itself report a selection change a little later. The pause lets that
      // pass before initAutoLock starts listening.
      await new Promise((resolve) => setTimeout(resolve, 100));
      const onLock = () => (document.title = "Locked");
      const forgetPasswords = () => {};
      autoLock.initAutoLock({
        getMinutes: () => 5,
        isUnlocked: () => true,
        onLock,
        forgetPasswords,
      });
    });
    // Freezes the page's clock 4 minutes ahead, and a second call builds on the first. Without
    // activity in between, 8 minutes have passed and exceed the limit of 5; with it, 4 minutes
    // have passed since the change.
    const pass4Minutes = () => {
      const now = Date.now() + 4 * 60_000;
      Date.now = () => now;
    };
    await page.evaluate(pass4Minutes);
    // Left without await, because the listener has to be in place before the change runs. Awaiting
    // the event later keeps the second jump from overtaking it.
    const heard = page.evaluate(
      () =>
        new Promise((resolve) =>
          addEventListener("selectionchange", resolve, { capture: true, once: true }),
        ),
    );
    await page.evaluate(change);
    await heard;
    await page.evaluate(pass4Minutes);
    // The first input after the time is over locks the wallet at once.
    await page.evaluate(() => dispatchEvent(new Event("wheel")));
    assert.equal((await page.title()) === "Locked", !isActivity);
  });
}
