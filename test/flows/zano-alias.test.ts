import assert from "node:assert/strict";
import path from "node:path";
import { test } from "node:test";
import { ALIAS_FALLBACK_NODES } from "../../app/contract/build-settings.js";
import { startZanoNetwork } from "../../peers/zano-network.js";
import { lastFirst } from "../support/last-first.js";
import { temporaryFolder } from "../support/temporary-folder.js";
import {
  PASSWORD,
  startOnWallet,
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

test("an alias is paid only while two nodes agree about it, and its owner always by address", async (context) => {
  const t = lastFirst(context);
  const network = await startZanoNetwork({ speed: 20 });
  t.after(() => network.stop());
  const folder = temporaryFolder();
  const create = (name: string) => network.createWallet(path.join(folder, name), PASSWORD);
  const [wallet, marta, thief] = [create("savings.zan"), create("marta.zan"), create("thief.zan")];
  network.fund(wallet.address, 40n * 10n ** 12n);
  network.fund(wallet.address, 250n * 10n ** 4n, network.assets[0]!.id);
  network.nameAddress(marta.address, "marta-1");
  network.mine(20);
  const { page } = await startOnWallet(t, network, wallet.file, {
    config: { autoSelectNode: true },
    standIns: {
      [`http://${ALIAS_FALLBACK_NODES[0]}`]: `http://${await network.addNode()}`,
      // The other nodes on the application's list are down.
      "http://19": "http://127.0.0.1:1/",
    },
  });
  await unlock(page);
  await unlocked(page);
  await page.locator("#btnOpenSend").click();
  await page.locator("#sendAddress").fill("@marta-1");
  const { address } = marta;
  await waitForText(page, "#sendAliasStatus", `→ ${address.slice(0, 4)}...${address.slice(-4)}`);

  network.forgeAlias("marta-1", thief.address);
  await page.locator("#sendAddress").fill("@marta-1 ");
  await waitForText(page, "#sendAliasStatus", "Not confirmed");
  await page.click("#btnSend");
  await waitForText(page, "#sendLog", "enter the person's address instead");

  await page.locator("#sendAddress").fill(address);
  await page.locator("#sendAmount").fill("1");
  await page.click("#btnSend");
  await page.waitForSelector("#sendConfirmDialog[open]");
  await waitForText(page, "#confirmAddress", address);
});
