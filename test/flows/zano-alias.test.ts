import assert from "node:assert/strict";
import { test } from "node:test";
import {
  PASSWORD,
  startZanoApplication,
  unlock,
  unlocked,
  waitForText,
} from "../support/zano-application.js";

test("an alias whose registration nobody confirmed is the wallet's as soon as the chain says so", async (t) => {
  const { page, network, wallet } = await startZanoApplication(t);
  await unlock(page);
  await unlocked(page);
  await waitForText(page, ".balanceCard", "ZANO40");
  await page.click("#navSettings");
  await page.locator("#btnRegisterAlias").click();
  await page.type("#aliasRegInput", "Marta-1");
  await waitForText(page, "#aliasRegStatus", "@marta-1 is available");
  await page.click("#btnAliasRegContinue");
  network.misbehave(wallet.address, { cutTransfer: "paid" });
  await page.click("#btnAliasRegSubmit");
  await page.type("#pwdConfirmInput", `${PASSWORD}\n`);
  await waitForText(page, "#aliasRegisterDialog", "Registration not confirmed");
  await page.keyboard.press("Enter");
  await page.click("#btnRegisterAlias");
  await waitForText(page, "#aliasRegisterDialog", "An earlier registration of @marta-1");
  await page.keyboard.press("Escape");

  network.misbehave(wallet.address);
  network.mine();
  await page.click("#navWallet");
  await waitForText(page, "#history .row", "−0.0000001 ZANO");
  await waitForText(page, "#history .row", "Alias registration");
  await page.click("#navSettings");
  await waitForText(page, "#settingsAliasRow", "Share @marta-1 with friends");
  assert.equal(await page.$eval("#sidebarWalletName", (name) => name.textContent), "@marta-1");
});
