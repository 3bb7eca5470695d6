import assert from "node:assert/strict";
import { mkdtempSync, rmSync } from "node:fs";
import os from "node:os";
import path from "node:path";
import { test, type TestContext } from "node:test";
import { setTimeout as delay } from "node:timers/promises";
import type { Page } from "puppeteer-core";
import { startEthereum } from "../../peers/ethereum/index.js";
import { startEthereumApplication } from "../support/ethereum-application.js";
import { pay } from "../support/send-form.js";
import { unlock, waitForText } from "../support/zano-application.js";

const PASSWORD = "correct horse";
const ETHER = 10n ** 18n;
/** Nobody's here. */
const SHOP = `0x${"5a".repeat(20)}`;

/** Opens on a wallet with 3 ETH and 100 USDC. */
async function openWallet(t: TestContext, config: object = {}) {
  const folder = mkdtempSync(path.join(os.tmpdir(), "zuderud-eviduv-test-"));
  t.after(() => rmSync(folder, { recursive: true, force: true }));
  const ethereum = await startEthereum({ endpoints: 2 });
  t.after(() => ethereum.stop());
  const wallet = ethereum.createWallet(path.join(folder, "savings.ethw"), PASSWORD);
  await ethereum.fund(wallet.address, 3n * ETHER);
  await ethereum.fund(wallet.address, 100n * 10n ** 6n, ethereum.tokens.USDC.address);
  await ethereum.mine();
  const settings = { ...ethereum.settings.ethereum, lastWalletPath: wallet.file };
  const { page } = await startEthereumApplication(t, {
    ethereum,
    config: { ethereum: settings, ...config },
  });
  await unlock(page, PASSWORD);
  await waitForText(page, "#sidebarBalanceAmount", "3");
  await page.click("#btnOpenSend");
  return { page, ethereum, wallet };
}

async function waitUntilSent(page: Page): Promise<void> {
  await waitForText(page, "#sendStatusTitle", "Transaction sent");
  await page.keyboard.press("Escape");
  await page.waitForSelector("#saveRecipientDialog[open]");
  await page.keyboard.press("Escape");
}
