import type { Page } from "puppeteer-core";

/** Confirms a new wallet's words and goes on to the wallet, as the user does. Returns the words. */
export async function saveSeed(page: Page): Promise<string[]> {
  await page.waitForSelector("#seedBackupView:not(.hidden) #seedBackupAck");
  const words = await page.$$eval("#seedBackupWords li", (all) =>
    all.map(({ lastChild }) => lastChild!.textContent!),
  );
  await page.click("#seedBackupAck");
  await page.click("#btnSeedBackupContinue");
  return words;
}
