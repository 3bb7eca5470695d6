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

const STILL_RUNNING = "The scan from last time is still running, at block ";

const isRunning = (page: Page) =>
  page.waitForFunction(async () => (await zano.simplewalletState()).status === "running");

/** The port that the wallet program actually uses, and the configured one. */
const readPorts = (page: Page) =>
  page.evaluate(async () => {
    const { rpcUrl } = await zano.simplewalletState();
    return [Number(new URL(rpcUrl!).port), (await zano.configGet()).walletRpcBindPort];
  });

test("a scan goes on after a change of wallet, and after a quit, when it blocks its own wallet until it is done or ended", async (context) => {
  const t = lastFirst(context);
  const first = await startZanoApplication(t, { config: { lastWalletPath: "" } });
  const { network, dataFolder } = first;
  const { walletsDir } = await first.page.evaluate(() => zano.getPaths());
  const [wallet, other] = ["scanned", "other"].map((name) =>
    network.createWallet(path.join(walletsDir, `${name}.zan`), PASSWORD),
  ) as [CreatedWallet, CreatedWallet];
  await first.page.reload();
  await pickWallet(first.page, wallet.file);
  await unlock(first.page);
  await unlocked(first.page);
  await first.quit();

  // Between two runs, so that the program finds the blocks and its delay at the same time.
  network.misbehave(wallet.address, { scanMs: 600_000 });
  network.mine(300_000);
  const start = () => startFocusedApplication(t, { dataFolder, env: network.env });
  const second = await start();
  await unlock(second.page);
  await unlocked(second.page);
  await second.page.waitForFunction(async () => {
    const { isScanning, syncHeight } = await zano.simplewalletState();
    return isScanning && syncHeight! > 5000;
  });
  await pickWallet(second.page, other.file);
  await unlock(second.page);
  await unlocked(second.page);
  await isRunning(second.page);
  await pickWallet(second.page, wallet.file);
  await unlock(second.page);
  await unlocked(second.page);
  const { walletAddress, syncHeight, isScanning } = await second.page.evaluate(() =>
    zano.simplewalletState(),
  );
  assert.deepEqual([walletAddress, isScanning], [wallet.address, true]);
  assert.ok(syncHeight! > 5000);
  await second.quit();

  const { page } = await start();
  await unlock(page);
  await waitForText(page, "#unlockHint", STILL_RUNNING);
  await page.click("#btnUnlockCancel");
  await page.waitForSelector("#btnUnlock:enabled");
  await page.click("#btnUnlockCancel");
  await pickWallet(page, other.file);
  await unlock(page);
  await unlocked(page);
  await isRunning(page);
  const [port, usersPort] = await readPorts(page);
  assert.notEqual(port, usersPort);
  const answer = await page.evaluate(() => zano.walletRpc({ method: "getaddress" }));
  assert.deepEqual(answer.ok && answer.data.result, { address: other.address });

  await pickWallet(page, wallet.file);
  network.misbehave(wallet.address);
  await unlock(page);
  await page.locator("#btnEndLeftRun").click();
  await page.locator("#endLeftRunDialog [value='yes']").click();
  await unlocked(page);
  await isRunning(page);
  assert.deepEqual(await readPorts(page), [usersPort, usersPort]);
});
