import assert from "node:assert/strict";
import { test } from "node:test";
import type { Page } from "puppeteer-core";
import { startBitcoinApplication } from "../support/bitcoin-application.js";
import { waitForText } from "../support/zano-application.js";

const PASSWORD = "correct horse";

async function pay(page: Page, address: string, amount: string): Promise<void> {
  await page.click("#btnWalletSend");
  await page.locator("#sendAddress").fill(address);
  await page.locator("#sendAmount").fill(amount);
  await page.click("#btnSend");
  await page.waitForSelector("#sendConfirmDialog[open]");
  await page.click("#btnConfirmSend");
  await waitForText(page, "#sendStatusTitle", "Payment not confirmed yet");
  await page.keyboard.press("Escape");
  await page.waitForSelector("#saveRecipientDialog[open]");
  await page.keyboard.press("Escape");
  await page.click("#navAccount");
}

test("a payment that got lost is sent again by itself, or given up by the user", async (t) => {
  const { page, network, dataFolder } = await startBitcoinApplication(t, {
    config: { spendConfirm: false },
  });
  const [wallet, friend] = ["savings", "friend"].map((name) =>
    network.createWallet(`${dataFolder}/${name}.btcw`, PASSWORD, { transactions: 4 }),
  );
  await page.evaluate(
    (lastWalletPath) => zano.configSet({ bitcoin: { lastWalletPath } }),
    wallet!.file,
  );
  await page.reload();
  await page.waitForSelector("#unlockOverlay:not(.hidden)");
  await page.type("#unlockPassword", PASSWORD);
  await page.keyboard.press("Enter");
  await waitForText(page, "#historyList", "Received BTC");

  network.behaviour.broadcast = { takes: false, then: "cut" };
  await pay(page, friend!.address, "0.0005");
  await waitForText(page, "#historyList", "Not confirmed by the network");
  network.behaviour.broadcast = undefined;
  network.mine();
  await waitForText(page, "#historyList", "In mempool");
  assert.equal(network.mempool().length, 1);
  network.mine();
  await waitForText(page, "#historyList", "1/6 conf");

  network.behaviour.broadcast = { takes: false, then: "cut" };
  await pay(page, friend!.address, "0.0004");
  await page.locator("#historyList .rowNotice button").click();
  await page.click('#giveUpConfirmDialog [value="give-up"]');
  await waitForText(page, "#historyList", "Payment given up");
  await page.locator("#historyList .rowNotice button").click();
  await page.waitForFunction(() => !document.querySelector("#historyList .rowNotice"));
  network.behaviour.broadcast = undefined;
  network.mine();
  await waitForText(page, "#historyList", "2/6 conf");
  assert.equal(network.mempool().length, 0);
});
