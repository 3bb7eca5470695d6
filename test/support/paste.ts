import type { Page } from "puppeteer-core";

/** Pastes a text in place of what the field holds, as the user's keys do. */
export async function paste(page: Page, id: string, text: string): Promise<void> {
  await page.evaluate((value) => {
    const source = document.createElement("textarea");
    source.id = "copied";
    source.value = value;
    // Everything outside an open dialog is out of reach.
    (document.querySelector("dialog[open]") ?? document.body).append(source);
    source.select();
  }, text);
  await page.keyboard.press("KeyC", { commands: ["Copy"] });
  await page.$eval("#copied", (source) => source.remove());
  await page.$eval(`#${id}`, (field) => (field as HTMLInputElement).select());
  await page.keyboard.press("KeyV", { commands: ["Paste"] });
}
