/*
 * Drives the offer of a downloaded update in a browser page with a hand-made dialog and a stubbed
 * `zano` bridge. `open` puts the state that the stubs read into the global `setting`, so a test
 * can change it between steps and read back the saves, delays and restarts that were recorded. The
 * stubs have to be in place before `initUpdateReadyPrompt` runs, because `setting.download`
 * reaches the prompt only after it has subscribed to the updater's events.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import type { Page } from "puppeteer-core";
import type { ConfigurationChange } from "../../../../app/contract/records/configuration.js";
import type * as pageModule from "../../../../app/renderer/lib/updates/update-ready.js";
import { loadModule, openPage } from "../../../support/renderer.js";

declare const updateReady: typeof pageModule;
declare global {
  /** The state of the page around the prompt, and the prompt's calls to it. */
  var setting: {
    isUnlocked: boolean;
    canPrompt: boolean;
    dismissed: string;
    dismissedAt: number;
    restart: { ok: true } | { ok: false; error: string };
    changes: ConfigurationChange[];
    /** The delays of the timers that were set, in milliseconds. */
    waits: number[];
    download: (version: string) => void;
    /** Finishes the pending requests to unpack the version. */
    unpacked: () => void;
    restarts: number;
  };
}

/** Timers fire at once here; `waits` has the delays they were given. */
async function open(initial: Partial<typeof setting> = {}): Promise<Page> {
  const page = await openPage("start/get-started.html");
  await loadModule(page, "lib/updates/update-ready.ts", "updateReady");
  // This function runs in the browser and can use nothing from the test's scope but `given`, which
  // is passed as JSON. The functions in `setting` can't be passed that way, so they are made
  // inside the page.
  await page.evaluate((given) => {
    document.body.innerHTML = `<dialog id="whatsNew"></dialog>
      <dialog id="updateReadyDialog"><p id="updateReadyText"></p>
        <button id="btnUpdateReadyLater"></button><button id="btnUpdateReadyRestart"></button>
      </dialog>`;
    globalThis.setting = {
      isUnlocked: true,
      canPrompt: true,
      dismissed: "",
      dismissedAt: 0,
      restart: { ok: true },
      changes: [],
      waits: [],
      // These two do nothing until the prompt subscribes to the updater and a restart asks for
      // unpacking; the stubs below then replace them.
      download: () => {},
      unpacked: () => {},
      restarts: 0,
      ...given,
    };
    const updater: Partial<typeof zano> = {
      onConfigChange: () => () => {},
      configGet: async () =>
        ({
          updateReadyDismissedVersion: setting.dismissed,
          updateReadyDismissedAt: setting.dismissedAt,
        }) as Awaited<ReturnType<typeof zano.configGet>>,
      // Notes the change and then fails, so each dismissal in these tests is one that couldn't be
      // saved. The prompt has to remember it by itself, as `configGet` goes on returning the old
      // values.
      configSet: async (change) => {
        setting.changes.push(change);
        throw new Error("The disk is full");
      },
      onUpdaterEvent: (callback) => {
        setting.download = (version) => callback({ kind: "downloaded", version });
        return () => {};
      },
      updaterStatus: async () =>
        ({ downloadedVersion: "1.2.0" }) as Awaited<ReturnType<typeof zano.updaterStatus>>,
      // Stays pending until the test calls `setting.unpacked`, which leaves room to act while the
      // version is being unpacked. Each request sets the function anew, so it has to be called
      // after the click that starts the restart.
      updaterPrepare: () =>
        new Promise((resolve) => (setting.unpacked = () => resolve({ ok: true }))),
      updaterApplyAndRestart: async () => {
        setting.restarts++;
        return setting.restart;
      },
    };
    // Keeps the browser's own timer under a local name; without it the replacement below would
    // call itself without end.
    const { setTimeout } = globalThis;
    Object.assign(globalThis, {
      zano: updater,
      setTimeout: (action: () => void, ms: number) => {
        setting.waits.push(ms);
        return setTimeout(action, 5);
      },
    });
    updateReady.initUpdateReadyPrompt({
      isUnlocked: () => setting.isUnlocked,
      canPrompt: () => setting.canPrompt,
    });
  }, initial);
  return page;
}

/**
 * Looks only at the next animation frame, which gives the prompt's promise callbacks time to run.
 * A check made at once could miss a dialog that is about to open, and so pass wrongly where none
 * is expected.
 */
const isOpen = (page: Page) =>
  page.evaluate(
    () =>
      new Promise((resolve) =>
        requestAnimationFrame(() =>
          resolve(document.querySelector("#updateReadyDialog[open]") !== null),
        ),
      ),
  );

test("offers a version once the wallet is unlocked, and only once", async () => {
  const page = await open({ isUnlocked: false });
  await page.evaluate(() => setting.download("1.2.0"));
  assert.equal(await isOpen(page), false);
  await page.evaluate(() => {
    setting.isUnlocked = true;
    return updateReady.maybeShowUpdateReady();
  });
  assert.equal(await isOpen(page), true);
  const text = await page.$eval("#updateReadyText", (element) => element.textContent);
  assert.equal(text, "Wallet v1.2.0 has been downloaded and is ready to install.");

  // The user was typing when it opened, and must not put it off unread.
  assert.equal(await page.evaluate(() => document.activeElement!.id), "updateReadyDialog");
  // Escape has to count as a dismissal just like the Later button: the version is saved, and
  // asking again doesn't reopen the dialog.
  await page.keyboard.press("Escape");
  await page.evaluate(() => updateReady.maybeShowUpdateReady());
  assert.equal(await isOpen(page), false);
  const changes = await page.evaluate(() => setting.changes);
  assert.deepEqual(
    changes.map((change) => change.updateReadyDismissedVersion),
    ["1.2.0"],
  );

  // A dismissal holds for one version only, so 1.3.0 is offered although 1.2.0 has just been put
  // off. Putting this one off too makes the second saved change.
  await page.evaluate(() => setting.download("1.3.0"));
  assert.equal(await isOpen(page), true);
  await page.evaluate(() => document.getElementById("btnUpdateReadyLater")!.click());
  assert.equal(await isOpen(page), false);
  assert.equal(await page.evaluate(() => setting.changes.length), 2);
});

test("an offer that a lock has closed returns after the next unlock", async () => {
  const page = await open();
  await page.evaluate(() => setting.download("1.2.0"));
  assert.equal(await isOpen(page), true);
  // With `isUnlocked` false, this close must not be taken for the user's dismissal; otherwise the
  // offer wouldn't come back after the unlock below.
  await page.evaluate(() => {
    setting.isUnlocked = false;
    document.querySelector<HTMLDialogElement>("#updateReadyDialog")!.close();
  });
  assert.equal(await isOpen(page), false);
  await page.evaluate(() => {
    setting.isUnlocked = true;
    return updateReady.maybeShowUpdateReady();
  });
  assert.equal(await isOpen(page), true);
});

test("offers a dismissed version again after a day, even if the dismissal couldn't be saved", async () => {
  const HOUR_MS = 60 * 60_000;
  // The saved version has spaces around it and must still match 1.2.0. It was dismissed 23 hours
  // ago, so one hour of the day is left and nothing is offered yet.
  const page = await open({ dismissed: " 1.2.0 ", dismissedAt: Date.now() - 23 * HOUR_MS });
  await page.evaluate(() => setting.download("1.2.0"));
  assert.equal(await isOpen(page), false);
  // The first round moves the clock to 25 hours after the saved dismissal. The second adds 25
  // hours to that, which is 25 hours after the Escape of the first round, so it shows that a
  // dismissal kept only in memory also expires after a day.
  for (const passedMs of [2 * HOUR_MS, 25 * HOUR_MS]) {
    await page.evaluate((ms) => {
      const now = Date.now() + ms;
      // The clock stands still from here on, so the Escape below and the download event after it
      // happen at the same time, and the second `Date.now()` builds on the first.
      Date.now = () => now;
      setting.download("1.2.0");
    }, passedMs);
    assert.equal(await isOpen(page), true);
    await page.keyboard.press("Escape");
    await page.evaluate(() => setting.download("1.2.0"));
    assert.equal(await isOpen(page), false);
  }
});

test("the offer waits for an open dialog and for a payment in flight", async () => {
  const page = await open({ canPrompt: false });
  await page.evaluate(() => {
    document.querySelector<HTMLDialogElement>("#whatsNew")!.showModal();
    setting.download("1.2.0");
  });
  assert.equal(await isOpen(page), false);
  // No timer runs while another dialog is open; closing that dialog is what brings the offer back.
  // It then waits 600 ms and, as `canPrompt` is still false, another 30 seconds.
  assert.deepEqual(await page.evaluate(() => setting.waits), []);
  await page.evaluate(() => document.querySelector<HTMLDialogElement>("#whatsNew")!.close());
  // Since the shortened timers keep firing, more waits may have been added by the time of the
  // check, which therefore looks at the first two only.
  await page.waitForFunction(() => setting.waits.length >= 2);
  assert.deepEqual(await page.evaluate(() => setting.waits.slice(0, 2)), [600, 30_000]);
  // Nothing calls the prompt after this change. The next repeated attempt has to notice it and
  // open the dialog.
  await page.evaluate(() => {
    setting.canPrompt = true;
  });
  await page.waitForSelector("#updateReadyDialog[open]");
});

test("a failed restart leaves the dialog open to try again", async () => {
  const page = await open({ restart: { ok: false, error: "no update has been downloaded" } });
  await page.evaluate(() => setting.download("1.2.0"));
  const restart = await page.waitForSelector("#updateReadyDialog[open] #btnUpdateReadyRestart");
  // Finishes the unpacking in the same turn as the click, which works only because the click asks
  // for it at once. The frame after that lets the rest of the restart run before the text and the
  // button are read.
  const click = () =>
    restart!.evaluate(async (button) => {
      (button as HTMLButtonElement).click();
      setting.unpacked();
      await new Promise(requestAnimationFrame);
      return [document.getElementById("updateReadyText")!.textContent, button.matches(":disabled")];
    });
  assert.deepEqual(await click(), ["Couldn't restart: no update has been downloaded", false]);
  await page.evaluate(() => {
    setting.restart = { ok: true };
  });
  // The second click goes through the same button, so the failure must have left it enabled. This
  // time it stays disabled, because the restart is under way.
  assert.deepEqual(await click(), ["Restarting…", true]);
  assert.equal(await isOpen(page), true);
});

test("the user can postpone the restart while the version is being unpacked", async () => {
  const page = await open();
  await page.evaluate(() => setting.download("1.2.0"));
  assert.equal(await isOpen(page), true);
  const text = await page.evaluate(async () => {
    document.getElementById("btnUpdateReadyRestart")!.click();
    // Read straight after the click, so the text has to change before the unpacking ends, not once
    // it is done.
    const text = document.getElementById("updateReadyText")!.textContent;
    document.getElementById("btnUpdateReadyLater")!.click();
    // The close event comes a moment later, but in reality long before a version is unpacked.
    await new Promise(requestAnimationFrame);
    // The unpacking ends after the user has put the offer off, so the restart has to be dropped at
    // this point: `restarts` stays 0 although the version is ready.
    setting.unpacked();
    return text;
  });
  assert.equal(text, "Preparing to restart…");
  assert.equal(await isOpen(page), false);
  assert.equal(await page.evaluate(() => setting.restarts), 0);
});
