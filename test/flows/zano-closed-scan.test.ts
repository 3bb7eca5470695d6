import assert from "node:assert/strict";
import path from "node:path";
import { test } from "node:test";
import type { Page } from "puppeteer-core";
import type { CreatedWallet } from "../../peers/zano-network.js";
import { startFocusedApplication } from "../support/application.js";
import { lastFirst } from "../support/last-first.js";
import {
  PASSWORD,
  startZanoApplication,
  unlock,
  unlocked,
  waitForText,
} from "../support/zano-application.js";
import { pickWallet } from "../support/wallet-chooser.js";

/** Waits until the wallet's scan has passed the block, and returns how far it is. */
async function readScan(page: Page, { address }: CreatedWallet, block = 0): Promise<number> {
  const height = await page.waitForFunction(
    async (own, passed) => {
      const { walletAddress, isScanning, walletHeight } = await zano.simplewalletState();
      return walletAddress === own && isScanning && walletHeight! > passed && walletHeight;
    },
    {},
    address,
    block,
  );
  return (await height.jsonValue()) as number;
}

test("a scan stops when its wallet is closed, and goes on from the same block when that is opened again", async (context) => {
  const t = lastFirst(context);
  const application = await startZanoApplication(t, { config: { lastWalletPath: "" } });
  const { network, dataFolder, page } = application;
  const { walletsDir } = await page.evaluate(() => zano.getPaths());
  const [wallet, other] = ["scanned", "other"].map((name) =>
    network.createWallet(path.join(walletsDir, `${name}.zan`), PASSWORD),
  ) as [CreatedWallet, CreatedWallet];
  // The scan outlasts the test.
  network.misbehave(wallet.address, { scanMs: 600_000, saveMs: 6000 });
  network.mine(300_000);
  await page.reload();
  await pickWallet(page, wallet.file);
  await unlock(page);
  await unlocked(page);
  let reached = await readScan(page, wallet, 5000);

  // The other wallet doesn't wait until this one is saved.
  await pickWallet(page, other.file);
  await unlock(page);
  await unlocked(page);
  await page.waitForFunction(async () => (await zano.simplewalletState()).status === "running");
  const answer = await page.evaluate(() => zano.walletRpc({ method: "getaddress" }));
  assert.deepEqual(answer.ok && answer.data.result, { address: other.address });

  await pickWallet(page, wallet.file);
  await unlock(page);
  await unlocked(page);
  const afterChange = await readScan(page, wallet);
  assert.ok(afterChange >= reached, `${afterChange} after ${reached}`);

  await page.evaluate(() => zano.configSet({ hardLock: true }));
  reached = await readScan(page, wallet, afterChange);
  await page.click("#navLock");
  await unlock(page);
  await waitForText(page, "#unlockHint", "This wallet is still being saved.");
  await unlocked(page);
  const afterLock = await readScan(page, wallet);
  assert.ok(afterLock >= reached, `${afterLock} after ${reached}`);

  reached = await readScan(page, wallet, afterLock);
  await application.quit();
  const next = await startFocusedApplication(t, { dataFolder, env: network.env });
  await unlock(next.page);
  await unlocked(next.page);
  const afterQuit = await readScan(next.page, wallet);
  assert.ok(afterQuit >= reached, `${afterQuit} after ${reached}`);
});
