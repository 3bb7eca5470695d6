import type { Page } from "puppeteer-core";
import { waitForText } from "./zano-application.js";

/** Fills in the open Send form and confirms the payment. */
export async function pay(page: Page, address: string, amount: string): Promise<void> {
  await page.locator("#sendAddress").fill(address);
  await page.locator("#sendAmount").fill(amount);
  await page.click("#btnSend");
  await page.waitForSelector("#sendConfirmDialog[open]");
  await page.click("#btnConfirmSend");
}

/** Also declines to save the recipient as a contact. */
export async function waitUntilSent(page: Page): Promise<void> {
  await waitForText(page, "#sendStatusTitle", "Transaction sent");
  await page.keyboard.press("Escape");
  await page.waitForSelector("#saveRecipientDialog[open]");
  await page.keyboard.press("Escape");
  await page.waitForSelector("#saveRecipientDialog:not([open])");
}
