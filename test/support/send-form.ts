import type { Page } from "puppeteer-core";

/** Fills the open Send form and confirms what it comes to. */
export async function pay(page: Page, address: string, amount: string): Promise<void> {
  await page.locator("#sendAddress").fill(address);
  await page.locator("#sendAmount").fill(amount);
  await page.click("#btnSend");
  await page.waitForSelector("#sendConfirmDialog[open]");
  await page.click("#btnConfirmSend");
}
