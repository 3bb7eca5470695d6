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

test("a wallet leaves its silent node for the one that was chosen while it was locked, but asks before it loses a scan", async (context) => {
  const t = lastFirst(context);
  const { page, network, folder } = await startZanoApplication(t);
  const other = await network.addNode();
  await unlock(page);
  await unlocked(page);
  await isReadOn(page, network.nodeAddress);
  await page.click("#navLock");
  network.troubleNode("silent");
  await page.click("#btnUnlockCancel");
  await page.locator("#btnWelcomeSettings").click();
  await chooseNode(page, other);
  await page.click("#navLock");
  await unlock(page);
  await unlocked(page);
  await isReadOn(page, other);

  const scanned = network.createWallet(path.join(folder, "scanned.zan"), PASSWORD);
  network.misbehave(scanned.address, { scanMs: 600_000 });
  // A scan as long as this shows that the wallet is open, even if it begins before the program answers.
  network.mine(300_000);
  network.troubleNode();
  await page.evaluate(
    (daemonAddress) => zano.configSet({ daemonAddress, hardLock: true }),
    network.nodeAddress,
  );
  await page.evaluate((lastWalletPath) => zano.configSet({ lastWalletPath }), scanned.file);
  await page.reload();
  await unlock(page);
  await unlocked(page);
  await page.waitForFunction(async () => {
    const { isScanning, scanIsFullScan } = await zano.simplewalletState();
    return isScanning && scanIsFullScan;
  });
  // The program goes on with the scan.
  await page.click("#navLock");
  await page.waitForFunction(async () => (await zano.simplewalletState()).status === "stopped");
  network.troubleNode("silent");
  for (const [answer, node] of [
    [".button:not(.danger)", network.nodeAddress],
    [".danger", other],
  ] as const) {
    await waitForText(page, "aside", "Node not reachable");
    await unlock(page);
    await waitForText(page, "#unlockHint", "didn't respond");
    await page.click("#btnUnlockChangeNode");
    await chooseNode(page, other);
    await page.click("#navLock");
    await unlock(page);
    await unlocked(page);
    await waitForText(page, "#scanLossDialog", "Its node doesn't answer.");
    network.misbehave(scanned.address);
    await page.locator(`#scanLossDialog ${answer}`).click();
    await page.waitForFunction(
      async (address) => {
        const { daemonAddress } = await zano.simplewalletState();
        return daemonAddress === address && (await zano.configGet()).daemonAddress === address;
      },
      {},
      node,
    );
    if (node !== other) await page.click("#navLock");
  }
  await isReadOn(page, other);
  assert.equal(await page.$("#scanLossDialog[open]"), null);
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
