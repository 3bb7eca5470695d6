/*
 * Checks the list of plug-ins in Settings: what each row says, what turning a plug-in on or off
 * asks of the user, and when the choice takes effect. A test describes the discovered plug-ins,
 * opens the tab and compares whole rows, text and switch together, so that an unexpected label
 * fails too. Turning on goes through the password dialog and then the restart dialog; turning off
 * skips the first.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import type { Page } from "puppeteer-core";
import type { DiscoveredPlugin } from "../../../app/contract/records/application.js";
import {
  describePlugin,
  openSettingsPage,
  PASSWORD,
  settle,
} from "../../support/zano-settings-page.js";

/**
 * `more` carries the other page options, such as `isLocked` or `refusals`.
 */
async function openList(discovered: DiscoveredPlugin[], more = {}): Promise<Page> {
  const page = await openSettingsPage({ discovered, ...more });
  await page.click("#pluginsSettingsTab");
  await settle(page);
  return page;
}

const typePassword = (page: Page) => page.type("#pwdConfirmInput", `${PASSWORD}\n`);

/** Each row's text and the state of its switch. */
const readRows = (page: Page) =>
  page.$$eval("#pluginsList .row", (rows) =>
    rows.map((row) => [
      row.querySelector<HTMLElement>(".rowText")!.innerText.replaceAll(/\s+/g, " "),
      row.querySelector("input")!.checked,
    ]),
  );

test("lists each plug-in with its state, description and errors", async () => {
  // The tags in the name and the description have to come back as visible text. If the page parsed
  // them as markup, `innerText` would return "Ledger" and "books" without them.
  const page = await openList([
    describePlugin("<b>Ledger</b>", { description: "Keeps <i>books</i>", hasData: true }),
    describePlugin("Notary", { enabled: true, loadError: "No main" }),
    describePlugin("Courier", { enabled: true, loaded: true }),
  ]);
  // Notary failed to load but its switch stays on, because the switch shows the user's choice and
  // not the result of loading.
  assert.deepEqual(await readRows(page), [
    ["<b>Ledger</b> v1.2.0 Keeps <i>books</i> local data on disk", false],
    ["Notary v1.2.0 Failed Load error: No main", true],
    ["Courier v1.2.0", true],
  ]);
  const empty = await openList([]);
  assert.equal(
    await empty.$eval("#pluginsList", (list) => list.textContent),
    "No plugins discovered.",
  );
});

test("each plug-in is turned on only with the password, after a warning", async () => {
  const off = (name: string) => [`${name} v1.2.0`, false];
  const on = (name: string) => [
    `${name} v1.2.0 Restart required ${name}: enabled — restart to apply.`,
    true,
  ];
  const page = await openList([describePlugin("Ledger"), describePlugin("Notary")]);
  // These two handles serve for the whole test, so the page must keep the same switches when a row
  // changes: a click on an element that was removed would fail.
  const [ledger, notary] = await page.$$("#pluginsList .switch");
  await ledger!.click();
  assert.match(
    await page.$eval("#pwdConfirmDialog[open]", (dialog) => (dialog as HTMLElement).innerText),
    /^Turn on Ledger\s+This plug-in can read your password and seed phrase, and pay from your wallets\. Turn it on only if you trust its maker\./,
  );
  // While the dialog is open both switches are held, so that a second choice can't start before
  // the first is settled.
  assert.equal((await page.$$("#pluginsList .switch:disabled")).length, 2);
  await page.keyboard.press("Escape");
  await settle(page);
  assert.deepEqual(await readRows(page), [off("Ledger"), off("Notary")]);
  assert.equal((await page.$$("#pluginsList .switch:enabled")).length, 2);

  await ledger!.click();
  await typePassword(page);
  await page.waitForSelector("#pluginRestartDialog[open]");
  // Escape only postpones the restart. The choice itself is kept, so the row stays on and says
  // that a restart is due.
  await page.keyboard.press("Escape");
  await settle(page);
  assert.deepEqual(await readRows(page), [on("Ledger"), off("Notary")]);
  // The confirmation for one plug-in doesn't count for the next.
  await notary!.click();
  await page.waitForSelector("#pwdConfirmDialog[open]");
  // Locking the page while the dialog waits for a password counts as declining, and Notary stays
  // off.
  await page.evaluate(() => settingsPage.lockPage());
  await settle(page);
  assert.deepEqual((await readRows(page))[1], off("Notary"));

  const locked = await openList([describePlugin("Ledger")], { isLocked: true });
  await locked.click("#pluginsList .switch");
  await settle(locked);
  assert.deepEqual(await readRows(locked), [
    ["Ledger v1.2.0 Unlock the wallet to turn on Ledger.", false],
  ]);
});

test("a choice applies after a restart, which the user may postpone", async () => {
  // The plug-in is on and loaded, so this click turns it off, for which no password is asked.
  const page = await openList([describePlugin("Ledger", { enabled: true, loaded: true })]);
  await page.click("#pluginsList .switch");
  await page.waitForSelector("#pluginRestartDialog[open]");
  await page.keyboard.press("Escape");
  await settle(page);
  const later = "Ledger v1.2.0 Restart required Ledger: disabled — restart to apply.";
  assert.deepEqual(await readRows(page), [[later, false]]);

  // A restart must not interrupt a payment.
  await page.evaluate(() => (settingsPage.state.sendInProgress = true));
  await page.click("#pluginsList .switch");
  await typePassword(page);
  await page.waitForSelector("#pluginRestartDialog[open]");
  await page.keyboard.press("Enter");
  await page.waitForSelector("#paymentOutDialog[open]");
  await settle(page);
  // The "Restart required" label is gone, since the choice matches the loaded plug-in again; only
  // the message of the last change remains.
  assert.deepEqual(await readRows(page), [
    ["Ledger v1.2.0 Ledger: enabled — restart to apply.", true],
  ]);
});

test("undoes a choice that is refused", async () => {
  const page = await openList([describePlugin("Ledger")], {
    refusals: { setEnabled: "The disk is full" },
  });
  await page.click("#pluginsList .switch");
  await typePassword(page);
  await settle(page);
  assert.deepEqual(await readRows(page), [
    ["Ledger v1.2.0 Failed to toggle Ledger: The disk is full", false],
  ]);
});
