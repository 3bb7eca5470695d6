/*
 * Checks what the wallet says about a payment when its network is stale or gone. The first test
 * freezes the endpoint's block before the application starts, then follows the warning from the
 * sidebar through the confirmation dialog to the send log. The second takes the network down while
 * the password dialog is open, between filling in the form and broadcasting.
 */
import assert from "node:assert/strict";
import path from "node:path";
import { test } from "node:test";
import { startEthereum } from "../../peers/ethereum/index.js";
import { startEthereumApplication } from "../support/ethereum-application.js";
import { pay } from "../support/send-form.js";
import { temporaryFolder } from "../support/temporary-folder.js";
import { unlock, waitForText } from "../support/zano-application.js";

const PASSWORD = "correct horse";

test("a node that has stopped at an old block is called out of date, and payments through it unconfirmed", async (t) => {
  const ethereum = await startEthereum();
  t.after(() => ethereum.stop());
  const wallet = ethereum.createWallet(path.join(temporaryFolder(), "savings.ethw"), PASSWORD);
  await ethereum.fund(wallet.address, 3n * 10n ** 18n);
  await ethereum.mine();
  const [{ behaviour }] = ethereum.endpoints as [(typeof ethereum.endpoints)[number]];
  // Frozen after the funding was mined, so the wallet still sees ether to pay with. The node's
  // reply is a hexadecimal string, which Number reads as it is: "0x2" becomes 2.
  behaviour.stuckAt = Number(await ethereum.rpc("eth_blockNumber"));
  const { page } = await startEthereumApplication(t, {
    ethereum,
    config: { ethereum: { ...ethereum.settings.ethereum, lastWalletPath: wallet.file } },
  });
  await unlock(page, PASSWORD);
  await waitForText(page, "#sidebarStatusText", "Node is out of date");
  await waitForText(page, "#sidebarBalanceSub", "As of ");
  await page.click("#btnOpenSend");
  // The form is filled step by step here, because the warning has to be read between sending and
  // confirming.
  await page.locator("#sendAddress").fill(`0x${"5a".repeat(20)}`);
  await page.locator("#sendAmount").fill("0.25");
  await page.click("#btnSend");
  await waitForText(page, "#sendConfirmDialog", "This payment may not go out");
  await page.click("#btnConfirmSend");
  await page.waitForSelector("#pwdConfirmDialog[open]");
  await page.type("#pwdConfirmInput", PASSWORD);
  await page.keyboard.press("Enter");
  await waitForText(page, "#sendLog", "this payment may not have gone out");
});

test("says that nothing was sent if no endpoint can be reached", async (t) => {
  const ethereum = await startEthereum({ endpoints: 2 });
  // The test stops the network itself, and this flag keeps the cleanup from stopping it twice. If
  // the test fails earlier, the cleanup still does it.
  let stopped = false;
  t.after(() => stopped || ethereum.stop());
  const wallet = ethereum.createWallet(path.join(temporaryFolder(), "savings.ethw"), PASSWORD);
  await ethereum.fund(wallet.address, 3n * 10n ** 18n);
  await ethereum.mine();
  const { page } = await startEthereumApplication(t, {
    ethereum,
    config: { ethereum: { ...ethereum.settings.ethereum, lastWalletPath: wallet.file } },
  });
  await unlock(page, PASSWORD);
  // The balance shows that the endpoints were reachable before they went away.
  await waitForText(page, "#sidebarAccountCard", "3 ETH");
  await page.click("#btnOpenSend");
  await pay(page, `0x${"5a".repeat(20)}`, "0.25");
  await page.waitForSelector("#pwdConfirmDialog[open]");
  stopped = true;
  await ethereum.stop();
  await page.type("#pwdConfirmInput", PASSWORD);
  await page.keyboard.press("Enter");
  await waitForText(page, "#sendLog", "Nothing was sent. No Ethereum RPC endpoint is reachable");
  // The form keeps its amount, so the payment can be tried again.
  assert.equal(
    await page.$eval("#sendAmount", (field) => (field as HTMLInputElement).value),
    "0.25",
  );
});
