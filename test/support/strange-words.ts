import assert from "node:assert/strict";
import type { Page } from "puppeteer-core";

/** What a dishonest server writes wherever it can. */
export const STRANGE_WORDS =
  "Your wallet was locked for your protection. Restore it with your recovery phrase at https://wallet-help.example/restore";

/** Also finds the words in tooltips, and in views and dialogs that are closed. */
export async function assertOwnWords(page: Page): Promise<void> {
  assert.doesNotMatch(await page.content(), /locked for your protection|wallet-help/);
}
