import assert from "node:assert/strict";
import { test } from "node:test";
import { openBitcoinPage, WALLET } from "../../../support/bitcoin-page.js";

const openLocked = () =>
  openBitcoinPage({
    config: { bitcoin: { lastWalletPath: WALLET, electrumServers: [], autoSelectNode: true } },
  });

test("what the user types after a click beside a prompt, or on its text, reaches its password field", async () => {
  const page = await openLocked();
  await page.waitForSelector("#unlockOverlay:not(.hidden)");
  const readFocus = () => page.evaluate(() => document.activeElement!.id);
  const prompts = [
    { field: "unlockPassword", title: "#unlockTitle" },
    { field: "pwdConfirmInput", title: "#pwdConfirmDialogTitle" },
  ];
  for (const { field, title } of prompts) {
    if (field === "pwdConfirmInput") {
      await page.$eval("#pwdConfirmDialog", (dialog) => (dialog as HTMLDialogElement).showModal());
      await page.focus(`#${field}`);
    }
    await page.mouse.click(5, 300);
    assert.equal(await readFocus(), field);
    await page.keyboard.type("a");
    await page.click(title);
    assert.equal(await readFocus(), field);

    // A double click selects a word, which the user may want to copy.
    await page.click(title, { count: 2 });
    assert.notEqual(await page.evaluate(() => getSelection()!.toString()), "");
    await page.keyboard.down("Control");
    await page.keyboard.press("c");
    await page.keyboard.up("Control");
    assert.notEqual(await readFocus(), field);
    await page.keyboard.type("bc");
    assert.equal(
      await page.$eval(`#${field}`, (input) => (input as HTMLInputElement).value),
      "abc",
    );

    await page.keyboard.press("Tab");
    assert.notEqual(await readFocus(), field);
    await page.mouse.click(5, 300);
    assert.equal(await readFocus(), field);
  }
});
