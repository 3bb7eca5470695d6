/*
 * Restores a Bitcoin wallet that has no payments and follows the notice about its emptiness
 * through a reload until money arrives.
 */
import { test } from "node:test";
import type { Page } from "puppeteer-core";
import { startBitcoinApplication } from "../support/bitcoin-application.js";
import { waitForText } from "../support/zano-application.js";

const PASSWORD = "correct horse";
/**
 * Eleven times "abandon" and then "about" give the twelve words of a well-known public test phrase
 * with a valid checksum.
 */
const PHRASE = `${"abandon ".repeat(11)}about`;

/**
 * The keys are element ids, filled one after another.
 */
async function fill(page: Page, fields: Record<string, string>): Promise<void> {
  for (const [id, text] of Object.entries(fields)) await page.locator(`#${id}`).fill(text);
}

test("the owner of a restored wallet learns why it may be empty, until it receives something", async (t) => {
  const { page, network } = await startBitcoinApplication(t);
  await page.locator("#btnWelcomeRestore").click();
  await fill(page, {
    restoreSeed: PHRASE,
    restorePassword: PASSWORD,
    restorePassword2: PASSWORD,
  });
  await page.click("#btnRestoreConfirm");
  await waitForText(page, "#emptyRestore", "or the words have none");
  await page.locator("#emptyRestore ::-p-text(Restore again…)").click();
  await page.waitForSelector("#restoreSeed", { visible: true });
  // The suggested name has moved on to "wallet 2" because the first restored wallet already
  // exists.
  await page.waitForFunction(
    () => document.querySelector<HTMLInputElement>("#restoreName")!.value === "wallet 2",
  );

  // Reloading locks the wallet, so the notice has to come back after unlocking.
  await page.reload();
  await page.waitForSelector("#unlockOverlay:not(.hidden)");
  await page.type("#unlockPassword", PASSWORD);
  await page.keyboard.press("Enter");
  await waitForText(page, "#emptyRestore", "or the words have none");
  const { address } = await page.evaluate(() => bitcoin.receiveAddress());
  // No block is mined, so an unconfirmed payment of 150,000 satoshis is enough to remove the
  // notice.
  network.fund(address, 150_000n);
  await page.waitForSelector("#emptyRestore", { hidden: true });
  await waitForText(page, "#historyList", "In mempool");
});
