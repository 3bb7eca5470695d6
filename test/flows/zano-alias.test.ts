import assert from "node:assert/strict";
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
  await page.click("#navSettings");
  await waitForText(page, "#settingsAliasRow", "send to this wallet as @marta-1");
});

test("only Settings shows an alias that a stranger has registered for the wallet, and says that it may be one", async (t) => {
  const { page, network, wallet } = await startZanoApplication(t);
  network.nameAddress(wallet.address, "verify-at-zano-help.com");
  network.mine();
  await unlock(page);
  await unlocked(page);
  await waitForText(page, ".balanceCard", "ZANO40");
  await page.click("#navSettings");
  await waitForText(page, "#settingsAliasRow", "@verify-at-zano-help.com");
  await waitForText(page, "#settingsAliasRow", "share only one that you chose yourself");
  await waitForText(page, "#btnRegisterAlias:enabled", "Register another alias");
  for (const view of ["navWallet", "btnOpenReceive", "btnOpenSend", "navSwap"]) {
    await page.click(`#${view}`);
    await waitForText(page, "#sidebarWalletName", "savings");
    const shown = await page.evaluate(() => document.title + document.body.innerText);
    assert.doesNotMatch(shown, /zano-help/, view);
  }
});
