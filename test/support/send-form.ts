import type { Page } from "puppeteer-core";

/** Fills in the open Send form and confirms the payment. */
export async function pay(page: Page, address: string, amount: string): Promise<void> {
  await page.locator("#sendAddress").fill(address);
  await page.locator("#sendAmount").fill(amount);
  await page.click("#btnSend");
  await page.waitForSelector("#sendConfirmDialog[open]");
  await page.click("#btnConfirmSend");
}

/** Returns once the application has shown the outcome, and asks whether to save the recipient as a contact. */
export async function waitForOutcome(page: Page, outcome: string): Promise<void> {
  // The outcome stays for little more than a second, so a slow test would miss it.
  await page.waitForFunction(
    (title) => {
      if (document.getElementById("sendStatusTitle")!.textContent !== title) return false;
      document.querySelector<HTMLDialogElement>("#sendStatusDialog")!.close();
      return document.querySelector("#saveRecipientDialog[open]") !== null;
    },
    {},
    outcome,
  );
}

/** Also declines to save the recipient as a contact. */
export async function waitUntilSent(page: Page, outcome = "Transaction sent"): Promise<void> {
  await waitForOutcome(page, outcome);
  await page.keyboard.press("Escape");
  await page.waitForSelector("#saveRecipientDialog:not([open])");
}
