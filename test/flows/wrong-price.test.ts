import assert from "node:assert/strict";
import path from "node:path";
import { test } from "node:test";
import { MEXC_URL } from "../../app/contract/build-settings.js";
import { startEthereum } from "../../peers/ethereum/index.js";
import { startEthereumApplication } from "../support/ethereum-application.js";
import { temporaryFolder } from "../support/temporary-folder.js";
import { unlock, waitForText } from "../support/zano-application.js";

const PASSWORD = "correct horse";
const SHOP = `0x${"5a".repeat(20)}`;

test("a wrong price doesn't multiply a payment that was typed in dollars", async (t) => {
  const ethereum = await startEthereum();
  t.after(() => ethereum.stop());
  const wallet = ethereum.createWallet(path.join(temporaryFolder(), "savings.ethw"), PASSWORD);
  await ethereum.fund(wallet.address, 3n * 10n ** 18n);
  await ethereum.mine();
  const { services, settings } = ethereum;
  const { page } = await startEthereumApplication(t, {
    ethereum,
    standIns: { [MEXC_URL]: services.url },
    config: { ethereum: { ...settings.ethereum, lastWalletPath: wallet.file } },
  });
  await unlock(page, PASSWORD);
  await waitForText(page, "#sidebarAccountCard", "≈ $9,000.00");
  /** Makes the page's price old enough to be fetched again. */
  const skipMinutes = (minutes: number) =>
    page.evaluate((ms) => {
      const now = Date.now;
      Date.now = () => now() + ms;
    }, minutes * 60_000);
  const offer = async () => {
    await page.click("#btnSend");
    await page.waitForSelector("#sendConfirmDialog[open]");
    const worth = await page.$eval("#confirmUsdValue", ({ textContent }) => textContent);
    await page.click("#btnConfirmCancel");
    return worth;
  };

  await page.click("#btnOpenSend");
  await page.locator("#btnSendAmountMode").click();
  await page.locator("#sendAddress").fill(SHOP);
  services.behaviour.wrongPrices.ethereum = { usd: 30 };
  await skipMinutes(6);
  await page.locator("#sendAmount").fill("60");
  // The second source corrects the price.
  assert.equal(await offer(), "≈ $60.00 · 1 ETH = $3,000.00");

  services.behaviour.answers["/api/v3/ticker/24hr"] = 500;
  await skipMinutes(6);
  await page.click("#btnSend");
  await waitForText(page, "#sendLog", "The dollar price of ETH is being checked.");
  await page.click("#btnSendAmountMode");
  await page.locator("#sendAmount").fill("0.02");
  assert.equal(await offer(), "");

  services.behaviour.wrongPrices = {};
  await skipMinutes(1);
  await page.click("#btnOpenSend");
  await page.locator("#sendAmount").fill("0.02");
  await waitForText(page, "#sendAmountEq", "≈ $60.00");
});
