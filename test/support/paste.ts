import type { Page } from "puppeteer-core";

/** Replaces what the field holds by pasting a text, with the keys that the user would press. */
export async function paste(page: Page, id: string, text: string): Promise<void> {
  await page.evaluate((value) => {
    const source = document.createElement("textarea");
    source.id = "copied";
    source.value = value;
    // While a dialog is open, nothing outside it can be selected.
    (document.querySelector("dialog[open]") ?? document.body).append(source);
    source.select();
  }, text);
  await page.keyboard.press("KeyC", { commands: ["Copy"] });
  await page.$eval("#copied", (source) => source.remove());
  await page.$eval(`#${id}`, (field) => (field as HTMLInputElement).select());
  await page.keyboard.press("KeyV", { commands: ["Paste"] });
}
