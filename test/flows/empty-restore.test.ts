import { test } from "node:test";
import type { Page } from "puppeteer-core";
import { startBitcoinApplication } from "../support/bitcoin-application.js";
import { waitForText } from "../support/zano-application.js";

const PASSWORD = "correct horse";
const PHRASE = `${"abandon ".repeat(11)}about`;

async function fill(page: Page, fields: Record<string, string>): Promise<void> {
  for (const [id, text] of Object.entries(fields)) await page.locator(`#${id}`).fill(text);
}

test("the owner of a restored wallet learns why it may be empty, until it receives something", async (t) => {
  const { page, network } = await startBitcoinApplication(t);
  await page.locator("#btnWelcomeRestore").click();
  await page.locator("#restoreWalletView ::-p-text(Advanced)").click();
  await fill(page, {
    restoreSeed: PHRASE,
    restorePassphrase: "my old password",
    restorePassword: PASSWORD,
    restorePassword2: PASSWORD,
  });
  await page.click("#btnRestoreConfirm");
  await waitForText(page, "#emptyRestore", "restore the words again without it");

  await page.locator("#emptyRestore ::-p-text(Restore again…)").click();
  await fill(page, {
    restoreName: "second try",
    restoreSeed: PHRASE,
    restorePassword: PASSWORD,
    restorePassword2: PASSWORD,
  });
  await page.click("#btnRestoreConfirm");
  await waitForText(page, "#emptyRestore", "created with a seed passphrase");

  await page.reload();
  await page.waitForSelector("#unlockOverlay:not(.hidden)");
  await page.type("#unlockPassword", PASSWORD);
  await page.keyboard.press("Enter");
  await waitForText(page, "#emptyRestore", "created with a seed passphrase");
  const { address } = await page.evaluate(() => bitcoin.receiveAddress());
  network.fund(address, 150_000n);
  await page.waitForSelector("#emptyRestore", { hidden: true });
  await waitForText(page, "#historyList", "In mempool");
});
