/*
 * Clicks through the Zano Companion row of Settings in a browser page and compares what the user
 * sees with what the page asked of its surroundings. The page's global `requests` lists calls by
 * method name, while `outside` and `settingsPage` let a test change answers and state in mid-run.
 * They exist only inside the page, so the tests reach them through `page.evaluate`.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import type { Page } from "puppeteer-core";
import { openSettingsPage, PASSWORD, settle } from "../../support/zano-settings-page.js";

/**
 * The trailing newline presses Enter, which submits the password dialog without a click.
 */
const confirm = (page: Page) => page.type("#pwdConfirmInput", `${PASSWORD}\n`);
const count = (page: Page, method: string) =>
  page.evaluate((name) => requests.filter(([called]) => called === name).length, method);

/** The switch, the port if it is shown, and the line below. */
async function read(page: Page) {
  await settle(page);
  return page.evaluate(() => [
    document.querySelector<HTMLInputElement>("#companionToggle")!.checked,
    document.querySelector<HTMLInputElement>("#companionDetails:not([hidden]) input")?.value ?? "",
    document.querySelector("#companionNote")!.textContent,
  ]);
}

test("the extension reaches the wallet after the password and a restart", async () => {
  const page = await openSettingsPage();
  await page.click("#companionToggle");
  await page.keyboard.press("Escape");
  assert.deepEqual(await read(page), [false, "", ""]);
  // With a payment under way, the click leads to a dialog that Enter closes, and the switch stays
  // off.
  await page.evaluate(() => (settingsPage.state.sendInProgress = true));
  await page.click("#companionToggle");
  await page.keyboard.press("Enter");
  assert.deepEqual(await read(page), [false, "", ""]);
  await page.evaluate(() => (settingsPage.state.sendInProgress = false));
  // Covers both attempts above: neither a declined password nor a payment in progress may stop the
  // wallet.
  assert.equal(await count(page, "simplewalletStop"), 0);

  await page.click("#companionToggle");
  await confirm(page);
  const enabled = "Zano Companion enabled. Copy the wallet secret and paste it into the extension.";
  assert.deepEqual(await read(page), [true, "12235", enabled]);

  await page.click("#btnCopyCompanionSecret");
  await confirm(page);
  await settle(page);
  assert.equal(await count(page, "companionCopySecret"), 2);
  await page.click("#companionToggle");
  assert.deepEqual(await read(page), [false, "", "Zano Companion disabled."]);
  // One start for the whole test: turning the switch on restarts the wallet, turning it off
  // doesn't.
  assert.equal(await count(page, "simplewalletStart"), 1);
});

test("reports that the wallet didn't start again, and follows its recovery", async () => {
  // The message has two lines, and the note may quote only the first: "log" must not appear
  // between "taken." and "It keeps".
  const page = await openSettingsPage({
    refusals: { simplewalletStart: "The port is taken.\nlog" },
  });
  await page.click("#companionToggle");
  await confirm(page);
  await page.waitForSelector("#companionNote.problem");
  assert.match(
    await page.$eval("#companionNote", (note) => note.textContent),
    /^Zano Companion enabled, but the wallet did not start again: The port is taken\. It keeps/,
  );
  assert.ok(await page.$("#companionToggle:checked:enabled"));
  // Nothing is clicked from here on, so the page itself has to try again until the wallet runs.
  await page.evaluate(() => (outside.refusals = {}));
  await page.waitForFunction(() => outside.backend.status === "running");
});

test("the switch doesn't change while the wallet is locked or if the change is refused", async () => {
  const locked = await openSettingsPage({ isLocked: true });
  await locked.click("#companionToggle");
  const text = "Unlock the wallet to turn on Zano Companion.";
  assert.deepEqual(await read(locked), [false, "", text]);

  // The switch starts on, so the refused change is turning it off, and the port must stay visible.
  const page = await openSettingsPage({
    companion: { enabled: true, port: 12234 },
    refusals: { companionSetEnabled: "The disk is full" },
  });
  assert.deepEqual(await read(page), [true, "12234", ""]);
  await page.click("#companionToggle");
  assert.deepEqual(await read(page), [true, "12234", "Zano Companion: The disk is full"]);
});
