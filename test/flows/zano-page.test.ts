import assert from "node:assert/strict";
import { test } from "node:test";
import {
  startZanoApplication,
  unlock,
  unlocked,
  waitForText,
} from "../support/zano-application.js";

test("an unlocked wallet shows its balances, and restarts its program after a crash", async (t) => {
  const { page, network, wallet } = await startZanoApplication(t);
  await waitForText(page, "#unlockTitle", "Unlock savings");
  await unlock(page);
  await waitForText(page, ".balanceCard .amount", "250");
  await waitForText(page, ".balanceCard", "ZANO40");
  await waitForText(page, "#sidebarBalanceAmount", "250.00");
  await waitForText(page, "#sidebarStatusText", "Connected");

  network.fund(wallet.address, 2n * 10n ** 12n);
  network.misbehave(wallet.address, { crashInScan: true });
  await waitForText(page, "#sidebarStatusText", "Offline");
  network.misbehave(wallet.address);
  await waitForText(page, "#sidebarStatusText", "Connected");
  await waitForText(page, ".balanceCard", "ZANO42");
});

test("a wallet shows its address long before it has caught up with the network", async (t) => {
  const { page, network, wallet } = await startZanoApplication(t);
  network.mine(5000);
  network.misbehave(wallet.address, { scanMs: 10 * 60_000 });
  await unlock(page);
  await unlocked(page);
  await page.locator("#btnWalletReceive").click();
  await page.waitForSelector("#recvQr[src]", { visible: true });
  const address = await page.$eval("#recvAddress", (field) => (field as HTMLInputElement).value);
  assert.equal(address, wallet.address);
  assert.ok(await page.$("#btnOpenSend:disabled"));
});

test("a wallet program that the user stops stays stopped until the user starts it", async (t) => {
  const { page } = await startZanoApplication(t);
  await unlock(page);
  await unlocked(page);
  await waitForText(page, "#sidebarStatusText", "Connected");
  await page.click("#navSettings");
  await page.click("#logSettingsTab");
  await page.click("#btnStopWallet");
  await waitForText(page, "#sidebarStatusText", "Offline");
  await waitForText(page, "#logArea", "Stop requested.");
  await page.click("#btnStartWallet");
  await waitForText(page, "#logArea", "Started.");
  await waitForText(page, "#sidebarStatusText", "Connected");
  // The log shows the output of both runs.
  await page.waitForFunction(() => {
    const log = document.getElementById("logArea")!.textContent;
    return log.split("Loaded wallet file ").length === 3;
  });
});

test("a locked page shows when its node goes down and when it is back", async (t) => {
  const { page, network } = await startZanoApplication(t);
  await waitForText(page, "#sidebarSyncDetail", "Node ready");
  network.troubleNode("down");
  await waitForText(page, "#sidebarSyncDetail", "Node not reachable");
  await unlock(page);
  await waitForText(page, "#unlockHint", "didn't respond");
  network.troubleNode();
  await waitForText(page, "#sidebarSyncDetail", "Node ready");
  await page.click("#btnUnlock");
  await waitForText(page, ".balanceCard", "ZANO40");
  await unlocked(page);
});
