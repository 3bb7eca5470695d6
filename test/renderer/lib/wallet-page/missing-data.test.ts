/*
 * Tests the two messages about stored data that both appear in `unreadItemsDialog`: one about
 * files that can't be read at the moment, one about damaged files that were set aside. Each call
 * is started without awaiting it, as it settles only once the dialog has been answered; awaiting
 * it first would block the test.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import type { Page } from "puppeteer-core";
import type * as readingModule from "../../../../app/renderer/lib/wallet-page/read-kept-items.js";
import type * as damageModule from "../../../../app/renderer/lib/wallet-page/tell-damage.js";
import { loadModule, openPage } from "../../../support/renderer.js";

declare const reading: typeof readingModule;
declare const damage: typeof damageModule;

async function readDialog(page: Page): Promise<string> {
  const dialog = await page.waitForSelector("#unreadItemsDialog[open]");
  return dialog!.evaluate((element) => element.textContent);
}

test("names the files that can't be read, until they can be or the user goes on", async () => {
  const items = { zuderud_eviduv_tx_notes: { unreadFile: "/kept/notes.json" } };
  const page = await openPage("start/get-started.html", {
    answers: { keptRead: items, configFindUnread: "/config.json" },
  });
  await loadModule(page, "lib/wallet-page/read-kept-items.ts", "reading");
  const done = page.evaluate(() => reading.readKeptItems());
  const text = await readDialog(page);
  assert.match(text, /Your settings can't be read right now.*\/config\.json, \/kept\/notes\.json/);
  // This button tries to read again. The answers are still the same, so the dialog has to come
  // back with the same text.
  await page.click('#unreadItemsDialog [value="yes"]');
  assert.equal(await readDialog(page), text);
  // The other button goes on without the files, which ends the repetition and lets `done` settle.
  await page.click('#unreadItemsDialog button:not([value="yes"])');
  await done;
});

test("says what may be missing, and where the damaged files are kept", async () => {
  const damaged = [
    { file: "/a.json", isSettings: false },
    { file: "/b.json", isSettings: false },
  ];
  const page = await openPage("start/get-started.html", { answers: { keptTakeDamaged: damaged } });
  await loadModule(page, "lib/wallet-page/tell-damage.ts", "damage");
  const done = page.evaluate(() => damage.tellDamage());
  const text = await readDialog(page);
  assert.match(text, /Notes, contacts.* check History .* kept as \/a\.json, \/b\.json/);
  // Neither file is marked with `isSettings`, so the message must not alarm the user about the
  // settings.
  assert.doesNotMatch(text, /settings/);
  await page.click("#unreadItemsDialog button");
  await done;
});
