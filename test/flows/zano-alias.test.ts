import { test } from "node:test";
import {
  PASSWORD,
  startZanoApplication,
  unlock,
  unlocked,
  waitForText,
} from "../support/zano-application.js";

test("an alias whose registration wasn't confirmed belongs to the wallet once it is on the chain", async (t) => {
  const { page, network, wallet } = await startZanoApplication(t);
  await unlock(page);
  await unlocked(page);
  await waitForText(page, ".balanceCard", "ZANO40");
  await page.click("#navSettings");
  await page.locator("#btnRegisterAlias").click();
  await page.type("#aliasRegInput", "Marta-1");
  await waitForText(page, "#aliasRegStatus", "@marta-1 is available");
  await page.locator("#btnAliasRegContinue").click();
  network.misbehave(wallet.address, { cutTransfer: "paid" });
  await page.locator("#btnAliasRegSubmit").click();
  await page.locator("#pwdConfirmInput").fill(PASSWORD);
  await page.keyboard.press("Enter");
  await waitForText(page, "#aliasRegisterDialog", "Registration not confirmed");
  await page.keyboard.press("Enter");
  // The wallet's history has it, but no block yet.
  await waitForText(page, "#settingsAliasRow", "@marta-1 is being registered");

  network.misbehave(wallet.address);
  await page.reload();
  await unlock(page);
  await unlocked(page);
  await page.click("#navSettings");
  await waitForText(page, "#settingsAliasRow", "@marta-1 is being registered");
  network.mine();
  await page.click("#navWallet");
  await waitForText(page, "#history .row", "−0.0000001 ZANO");
  await waitForText(page, "#history .row", "Alias registration");
  await waitForText(page, "#sidebarWalletName", "@marta-1");
  await page.click("#navSettings");
  await waitForText(page, "#settingsAliasRow", "Share @marta-1 with friends");
});
