import assert from "node:assert/strict";
import path from "node:path";
import { test } from "node:test";
import type { Page } from "puppeteer-core";
import { startFocusedApplication } from "../support/application.js";
import { lastFirst } from "../support/last-first.js";
import {
  historyIsStill,
  PASSWORD,
  startZanoApplication,
  unlock,
  unlocked,
  waitForText,
} from "../support/zano-application.js";

/** Fills in the Send form and opens the confirmation. */
async function review(page: Page, address: string, balance: string): Promise<void> {
  await page.waitForSelector("#btnOpenSend:enabled", { visible: true });
  await page.locator("#btnOpenSend").click();
  await waitForText(page, "#sendBalanceMax", balance);
  await page.locator("#sendAddress").fill(address);
  await page.locator("#sendAmount").fill("7");
  await page.locator("#sendNote").fill("for the flowers");
  await page.click("#btnSend");
  await page.waitForSelector("#sendConfirmDialog[open]");
}

test("neither a crash nor a closed window loses a note or a payment under way", async (context) => {
  const t = lastFirst(context);
  const first = await startZanoApplication(t);
  const { network, wallet, folder, dataFolder } = first;
  const friend = network.createWallet(path.join(folder, "friend.zan"), PASSWORD);

  async function restart() {
    const application = await startFocusedApplication(t, { dataFolder, env: network.env });
    await unlock(application.page);
    await unlocked(application.page);
    await historyIsStill(application.page);
    await waitForText(application.page, "#history .rowText", "Rent for March");
    return application;
  }

  await unlock(first.page);
  await unlocked(first.page);
  await historyIsStill(first.page);
  await first.page.locator("#history [aria-expanded]").click();
  await first.page.locator("#history [title='Edit private note']").click();
  await first.page.locator("#txNoteInput").fill("Rent for March");
  await first.page.click("#btnTxNoteSave");
  await waitForText(first.page, "#history .rowText", "Rent for March");
  await first.crash();

  const second = await restart();
  await review(second.page, friend.address, "250 qUSD");
  assert.ok(await second.page.$("#confirmRepeatWarning[hidden]"));
  network.misbehave(wallet.address, { holdTransfer: true });
  await second.page.click("#btnConfirmSend");
  await second.page.locator("#pwdConfirmInput").fill(PASSWORD);
  await second.page.keyboard.press("Enter");
  await second.page.waitForFunction(async () => {
    const answer = await zano.walletRpc({ method: "getbalance", params: {} });
    return JSON.stringify(answer).includes('"total":2430000');
  });
  await second.insistOnQuit();

  network.misbehave(wallet.address);
  const third = await restart();
  await waitForText(third.page, "#history > :first-child", "−7 qUSD");
  await third.page.locator("#history .historyRow").click();
  await waitForText(third.page, "#history", friend.address.slice(0, 8));
  await waitForText(third.page, "#history", "for the flowers");
  assert.ok(await third.page.$("#unknownSends[hidden]"));
});
