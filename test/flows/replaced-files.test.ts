/*
 * Swaps the file of an open Ethereum wallet for another wallet's file and later deletes it, and
 * checks what the application does in each case. Both wallets have the same password, so the
 * unlock alone can't tell them apart, and their different balances do. The steps build on each
 * other: a refused payment, a look at the open wallet's phrase, a lock and an unlock that opens
 * the other wallet, then the same refusal with no file at all.
 */
import assert from "node:assert/strict";
import { existsSync, readFileSync, renameSync, rmSync } from "node:fs";
import path from "node:path";
import { test } from "node:test";
import { startEthereum } from "../../peers/ethereum/index.js";
import { startEthereumApplication } from "../support/ethereum-application.js";
import { pay } from "../support/send-form.js";
import { temporaryFolder } from "../support/temporary-folder.js";
import { unlock, waitForText } from "../support/zano-application.js";

const PASSWORD = "correct horse";
/**
 * Amounts are in wei, of which 10^18 make one ether.
 */
const ETHER = 10n ** 18n;
/** An address that belongs to none of the test's wallets. */
const SHOP = `0x${"5a".repeat(20)}`;

test("an open wallet whose file was replaced pays nothing, and the next unlock opens the other wallet", async (t) => {
  const folder = temporaryFolder();
  const ethereum = await startEthereum();
  t.after(() => ethereum.stop());
  const wallet = ethereum.createWallet(path.join(folder, "wallet.ethw"), PASSWORD);
  const savings = ethereum.createWallet(path.join(folder, "savings.ethw"), PASSWORD);
  // One ether here and five in the other wallet: the sidebar's balance later tells which of the
  // two is open.
  await ethereum.fund(wallet.address, ETHER);
  await ethereum.fund(savings.address, 5n * ETHER);
  await ethereum.mine();
  const settings = { ...ethereum.settings.ethereum, lastWalletPath: wallet.file };
  const config = { spendConfirm: false, ethereum: settings };
  const { page } = await startEthereumApplication(t, { ethereum, config });
  await unlock(page, PASSWORD);
  await waitForText(page, "#sidebarAccountCard", "1 ETH");

  // Read before the move, because this path is gone afterwards. The comparison below needs it to
  // show that the application didn't write the open wallet over the new file.
  const content = readFileSync(savings.file, "utf8");
  renameSync(savings.file, wallet.file);
  await page.click("#btnOpenSend");
  await pay(page, SHOP, "0.25");
  await waitForText(page, "#sendView", "Put it back and try again, or lock the wallet");
  assert.equal(await ethereum.balanceOf(SHOP), 0n);
  assert.equal(readFileSync(wallet.file, "utf8"), content);

  // The message sends the user there.
  await page.click("#navSettings");
  await page.locator("#btnViewSeed").click();
  await page.locator("#seedConfirmPassword").fill(PASSWORD);
  await page.keyboard.press("Enter");
  await page.waitForSelector("#seedKeysDialog[open] #skSeedWords:not(:empty)");
  const words = await page.$$eval("#skSeedWords li", (all) => all.map((li) => li.textContent));
  // The items read like "1 word", so the numbers are cut out before comparing. The phrase is that
  // of the wallet still open, whose file no longer exists, so this is the user's chance to save
  // it.
  assert.equal(words.join(" ").replace(/\d+ /g, ""), wallet.phrase);
  await page.keyboard.press("Escape");

  await page.click("#navLock");
  await unlock(page, PASSWORD);
  await waitForText(page, "#sidebarAccountCard", "5 ETH");

  // Now the file is missing instead of exchanged. The payment must be refused in the same way, and
  // the application must not create the file again.
  rmSync(wallet.file);
  await page.click("#btnOpenSend");
  await pay(page, SHOP, "0.25");
  await waitForText(page, "#sendView", "Put it back and try again, or lock the wallet");
  assert.ok(!existsSync(wallet.file));
  await page.click("#navLock");
  await unlock(page, PASSWORD);
  await waitForText(page, "#unlockOverlay", "Wallet file not found");
});
