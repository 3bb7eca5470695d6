import assert from "node:assert/strict";
import path from "node:path";
import { test } from "node:test";
import type { Page } from "puppeteer-core";
import { formatAddress } from "../../peers/zano-address.js";
import {
  PASSWORD,
  startZanoApplication,
  unlock,
  unlocked,
  waitForText,
} from "../support/zano-application.js";

const keys = Buffer.alloc(64, 2);
const paymentId = "0123456789abcdef";
const exchange = formatAddress(keys, paymentId);

/** Pays the recipient who is already in the form. */
async function pay(page: Page, amount: string): Promise<void> {
  await page.type("#sendAmount", amount);
  await page.click("#btnSend");
  await page.waitForSelector("#sendConfirmDialog[open]");
  await page.click("#btnConfirmSend");
  await page.waitForSelector("#pwdConfirmDialog[open]");
  await page.type("#pwdConfirmInput", PASSWORD);
  await page.keyboard.press("Enter");
  await waitForText(page, "#sendLog", "Sent");
}

async function openSend(page: Page): Promise<void> {
  await unlock(page);
  await unlocked(page);
  await page.waitForSelector("#btnOpenSend:enabled", { visible: true });
  await page.locator("#btnOpenSend").click();
  await waitForText(page, "#sendBalanceMax", "250 qUSD");
}

test("a contact saved after a payment can be picked for the next one, and is named in the history", async (t) => {
  const { page, network, folder } = await startZanoApplication(t);
  const friend = network.createWallet(path.join(folder, "friend.zan"), PASSWORD);
  await openSend(page);
  await page.type("#sendAddress", friend.address);
  await pay(page, "12.5");

  await page.locator("#btnSaveRecipientAdd").click();
  await page.waitForSelector("#contactDialog[open]");
  await page.type("#contactNameInput", "Marta");
  await page.keyboard.press("Enter");
  await waitForText(page, "#contactBookList", "Marta");

  network.mine(10);
  await page.locator("#btnOpenSend").click();
  await waitForText(page, "#sendBalanceMax", "237.5 qUSD");
  await page.locator(".contactPickerTrigger").click();
  await page.locator("#sendContactPicker [role=option]").click();
  await pay(page, "7");
  await page.waitForSelector("#sendStatusDialog:not([open])");
  assert.equal(await page.$("#saveRecipientDialog[open]"), null);

  network.mine(10);
  await page.locator("#navWallet").click();
  await page.type("#historySearchInput", "marta");
  await page.waitForFunction(() => document.querySelectorAll("#history .historyRow").length === 2);
});

test("an exchange is saved, paid again and listed with its payment id", async (t) => {
  const { page, network } = await startZanoApplication(t);
  await openSend(page);
  await page.type("#sendAddress", exchange);
  await pay(page, "12.5");
  await page.locator("#btnSaveRecipientAdd").click();
  await page.waitForSelector("#contactDialog[open]");
  await page.keyboard.press("Enter");
  await waitForText(page, "#contactBookList", "iZ");

  network.mine(10);
  await page.locator("#btnOpenSend").click();
  await waitForText(page, "#sendBalanceMax", "237.5 qUSD");
  await page.locator(".contactPickerTrigger").click();
  await page.locator("#sendContactPicker [role=option]").click();
  await pay(page, "7");
  const credited = network.paymentsTo(formatAddress(keys)).map(({ output }) => output.paymentId);
  assert.deepEqual(credited, [paymentId, paymentId]);

  await page.waitForSelector("#sendStatusDialog:not([open])");
  await page.locator("#navWallet").click();
  await page.type("#historySearchInput", exchange);
  await page.waitForFunction(() => document.querySelectorAll("#history .historyRow").length === 2);
});
