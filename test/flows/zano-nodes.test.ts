import assert from "node:assert/strict";
import path from "node:path";
import { test } from "node:test";
import type { Page } from "puppeteer-core";
import { lastFirst } from "../support/last-first.js";
import {
  PASSWORD,
  startZanoApplication,
  unlock,
  unlocked,
  waitForText,
} from "../support/zano-application.js";

/** In the Settings of a locked wallet. */
async function chooseNode(page: Page, address: string): Promise<void> {
  await page.locator("#infoSettingsTab").click();
  await page.locator("#cfgDaemon").fill(address);
  await page.keyboard.press("Tab");
  await page.waitForFunction(
    async (node) => (await zano.configGet()).daemonAddress === node,
    {},
    address,
  );
}

const isReadOn = (page: Page, node: string) =>
  page.waitForFunction(
    async (address) => {
      const { daemonAddress, status, isScanning, walletHeight } = await zano.simplewalletState();
      return daemonAddress === address && status === "running" && walletHeight && !isScanning;
    },
    {},
    node,
  );

test("a wallet leaves its silent node for the one that was chosen while it was locked, even during a scan", async (context) => {
  const t = lastFirst(context);
  const { page, network, folder } = await startZanoApplication(t);
  const other = await network.addNode();
  const leaveSilentNode = async () => {
    await page.click("#navLock");
    network.troubleNode("silent");
    await page.click("#btnUnlockCancel");
    await page.locator("#btnWelcomeSettings").click();
    await chooseNode(page, other);
    await page.click("#navLock");
    await unlock(page);
    await unlocked(page);
    await isReadOn(page, other);
  };
  await unlock(page);
  await unlocked(page);
  await isReadOn(page, network.nodeAddress);
  await leaveSilentNode();

  const scanned = network.createWallet(path.join(folder, "scanned.zan"), PASSWORD);
  network.misbehave(scanned.address, { scanMs: 600_000 });
  network.mine(300_000);
  network.troubleNode();
  await page.evaluate((settings) => zano.configSet(settings), {
    daemonAddress: network.nodeAddress,
    lastWalletPath: scanned.file,
  });
  await page.reload();
  await unlock(page);
  await unlocked(page);
  await page.waitForFunction(async () => {
    const { isScanning, scanIsFullScan, walletHeight } = await zano.simplewalletState();
    return isScanning && scanIsFullScan && walletHeight;
  });
  // The next program reads the rest at once.
  network.misbehave(scanned.address);
  await leaveSilentNode();
});

test("a wallet waits for the node that the user has typed", async (context) => {
  const t = lastFirst(context);
  const { page, network } = await startZanoApplication(t);
  await unlock(page);
  await unlocked(page);
  await isReadOn(page, network.nodeAddress);
  network.troubleNode("down");
  await waitForText(page, "#sidebarStatusText", "Offline");
  await page.click("#sidebarSyncDetail");
  await waitForText(page, "#syncDetailsDialog", "the wallet reconnects when it is back");
  network.troubleNode();
  await waitForText(page, "#sidebarStatusText", "Connected");
  assert.equal((await page.evaluate(() => zano.configGet())).daemonAddress, network.nodeAddress);
});
