import type { Page } from "puppeteer-core";

/** Closes the window, and stays when the browser asks. Returns what it has asked for. */
export async function refuseToClose(page: Page): Promise<string> {
  const question = new Promise<string>((resolve) => {
    page.once("dialog", (dialog) => void dialog.dismiss().then(() => resolve(dialog.type())));
  });
  await page.close({ runBeforeUnload: true });
  return question;
}
