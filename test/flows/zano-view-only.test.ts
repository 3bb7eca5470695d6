/*
 * Takes one application through three wallet files of the same account: the one it starts with, a
 * view-only copy and a full copy. In the view-only wallet, whatever needs the spend key must be
 * disabled or explain itself, in Send, Settings and Swap alike. The full copy comes last, to show
 * that none of these limits outlives the change of wallet.
 */
import assert from "node:assert/strict";
import { copyFileSync } from "node:fs";
import path from "node:path";
import { test } from "node:test";
import { startSwapExchanges } from "../../peers/swap-exchanges/index.js";
import {
  PASSWORD,
  startZanoApplication,
  unlock,
  unlocked,
  waitForText,
} from "../support/zano-application.js";
import { pickWallet } from "../support/wallet-chooser.js";

const REFUSAL = "This is a view-only wallet";

test("a view-only wallet says that its balance may be too high, and leaves payments to the full one", async (t) => {
  const exchanges = await startSwapExchanges();
  t.after(() => exchanges.stop());
  const config = { zavarPartnerProxyBase: exchanges.url };
  const { page, network, wallet } = await startZanoApplication(t, { config });
  // This function runs inside the page, where `zano` is a global; the test itself can't reach it.
  const { walletsDir } = await page.evaluate(() => zano.getPaths());
  const [watch, full] = ["watch.zan", "full.zan"].map((name) => path.join(walletsDir, name));
  network.copyAsViewOnly(wallet, watch!);
  copyFileSync(wallet.file, full!);
  // All three files show 40 ZANO once they are open, so one helper serves them all.
  const open = async () => {
    await unlock(page);
    await unlocked(page);
    await waitForText(page, "#sidebarBalanceSub", "40 ZANO");
  };

  await open();
  await pickWallet(page, watch!);
  await open();
  await waitForText(page, "#sidebarBalanceSub", "May include spent money");
  await waitForText(page, "#sidebarLockedBadge", "View-only");
  await waitForText(page, ".balanceCard", "May include spent qUSD");
  await page.click("#btnOpenSend");
  await page.waitForSelector("#btnSendMax:disabled");
  // Unlike the button for the highest amount, this one stays clickable, so that the user gets the
  // reason in the log.
  await page.click("#btnSend");
  await waitForText(page, "#sendLog", REFUSAL);
  await page.click("#navSettings");
  await page.waitForSelector("#btnRegisterAlias:disabled");
  await page.click("#btnViewSeed");
  await page.locator("#seedConfirmPassword").fill(PASSWORD);
  await page.click("#btnConfirmViewSeed");
  await waitForText(page, "#seedKeysStatus", "A view-only wallet has no seed phrase");
  await page.keyboard.press("Escape");

  await page.click("#navSwap");
  await page.locator("#extFromAmount").fill("100");
  await waitForText(page, "#swapView", REFUSAL);
  // With qUSD as the coin to pay, the wallet itself would have to sign, so no swap can be created.
  await page.waitForSelector("#btnExtSwapCreate:disabled");
  // The deposit of a swap with an exchange can come from any wallet.
  await page.click("#extToCoin");
  await page.locator('dialog[open] [aria-label="All assets"] ::-p-text(BTC)').click();
  await waitForText(page, "#swapView", "Get deposit address");

  await pickWallet(page, full!);
  await open();
  assert.ok(
    !(await page.$eval("#sidebarAccountCard", ({ textContent }) => textContent)).includes(
      "View-only",
    ),
  );
  await page.click("#btnOpenSend");
  await page.waitForSelector("#btnSendMax:enabled");
  await waitForText(page, "#sendBalanceMax", "250 qUSD");
});
