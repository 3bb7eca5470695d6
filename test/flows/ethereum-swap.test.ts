/*
 * Pays the deposit of a swap from an Ethereum wallet, then has the network replace that payment
 * before it is mined, as another device with the same phrase could. The swap card must go from
 * "Deposit sent" to saying that another transaction took the deposit's place. The order of steps
 * matters: the replacement needs the hash of a deposit that an endpoint has received but no block
 * contains.
 */
import assert from "node:assert/strict";
import path from "node:path";
import { test } from "node:test";
import { startEthereum } from "../../peers/ethereum/index.js";
import { formatAddress } from "../../peers/zano-address.js";
import { startEthereumApplication } from "../support/ethereum-application.js";
import { temporaryFolder } from "../support/temporary-folder.js";
import { until } from "../support/until.js";
import { unlock, waitForText } from "../support/zano-application.js";

const PASSWORD = "correct horse";
/**
 * A well-formed Zano address to pay out to, made from 64 bytes of the value 3.
 */
const FRIEND = formatAddress(Buffer.alloc(64, 3));

test("a deposit that was cancelled on a phone with the same phrase is no longer called sent", async (t) => {
  const ethereum = await startEthereum({ endpoints: 2 });
  t.after(() => ethereum.stop());
  const wallet = ethereum.createWallet(path.join(temporaryFolder(), "savings.ethw"), PASSWORD);
  await ethereum.fund(wallet.address, 3n * 10n ** 18n);
  await ethereum.mine();
  const settings = { ...ethereum.settings.ethereum, lastWalletPath: wallet.file };
  const { page } = await startEthereumApplication(t, { ethereum, config: { ethereum: settings } });
  await unlock(page, PASSWORD);
  await waitForText(page, "#sidebarAccountCard", "3 ETH");
  await page.click("#navSwap");
  await page.locator("#extFromAmount").fill("0.1");
  await page.locator("#extDestAddressInput").fill(FRIEND);
  // The button is enabled once the order can be created, so the click waits for the amount and the
  // address to be processed.
  await page.locator("#btnExtSwapCreate:enabled").click();
  await page.locator("#btnExtSwapPayNow").click();
  await page.locator('#extPayConfirmDialog [value="pay"]').click();
  await page.waitForSelector("#pwdConfirmDialog[open]");
  await page.type("#pwdConfirmInput", PASSWORD);
  await page.keyboard.press("Enter");
  await waitForText(page, "#externalSwapCard", "Deposit sent");

  // Looks at both endpoints, as the deposit may reach either one.
  const received = () => ethereum.endpoints.flatMap((endpoint) => endpoint.received);
  await until("the deposit is sent", () => received().length > 0);
  // Once a block holds the deposit, nothing can take its place, so this comes before mining.
  await ethereum.replace(received()[0]!.hash, "cancel");
  await ethereum.mine();
  await waitForText(page, "#extStatusLine", "Another transaction took this deposit's place.");
  // The card must not invite a second payment for this order.
  assert.equal(await page.$("#btnExtSwapPayNow"), null);
});
