import assert from "node:assert/strict";
import { test } from "node:test";
import type { Page } from "puppeteer-core";
import type { DiscoveredPlugin } from "../../../app/contract/records/application.js";
import { describePlugin, openSettingsPage, settle } from "../../support/zano-settings-page.js";

async function openList(discovered: DiscoveredPlugin[], refusals = {}): Promise<Page> {
  const page = await openSettingsPage({ discovered, refusals });
  await page.click("#pluginsSettingsTab");
  await settle(page);
  return page;
}

/** Each row's text and the state of its switch. */
const readRows = (page: Page) =>
  page.$$eval("#pluginsList .row", (rows) =>
    rows.map((row) => [
      row.querySelector<HTMLElement>(".rowText")!.innerText.replaceAll(/\s+/g, " "),
      row.querySelector("input")!.checked,
    ]),
  );

test("lists each plug-in with its state, description and errors", async () => {
  const page = await openList([
    describePlugin("<b>Ledger</b>", { description: "Keeps <i>books</i>", hasData: true }),
    describePlugin("Notary", { enabled: true, loadError: "No main" }),
    describePlugin("Courier", { enabled: true, loaded: true }),
  ]);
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

test("a choice applies after a restart, which the user may postpone", async () => {
  const page = await openList([describePlugin("Ledger")]);
  await page.click("#pluginsList .switch");
  await page.waitForSelector("#pluginRestartDialog[open]");
  await page.keyboard.press("Escape");
  await settle(page);
  const later = "Ledger v1.2.0 Restart required Ledger: enabled — restart to apply.";
  assert.deepEqual(await readRows(page), [[later, true]]);

  // A restart must not interrupt a payment.
  await page.evaluate(() => (settingsPage.state.sendInProgress = true));
  await page.click("#pluginsList .switch");
  await page.waitForSelector("#pluginRestartDialog[open]");
  await page.keyboard.press("Enter");
  await page.waitForSelector("#paymentOutDialog[open]");
  await settle(page);
  assert.deepEqual(await readRows(page), [
    ["Ledger v1.2.0 Ledger: disabled — restart to apply.", false],
  ]);
});

test("undoes a choice that is refused", async () => {
  const page = await openList([describePlugin("Ledger")], { setEnabled: "The disk is full" });
  await page.click("#pluginsList .switch");
  await settle(page);
  assert.deepEqual(await readRows(page), [
    ["Ledger v1.2.0 Failed to toggle Ledger: The disk is full", false],
  ]);
});
