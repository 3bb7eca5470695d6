import assert from "node:assert/strict";
import { test, type TestContext } from "node:test";
import type { Page } from "puppeteer-core";
import { startBitcoinApplication } from "../support/bitcoin-application.js";
import { pay, waitUntilSent } from "../support/send-form.js";
import { until } from "../support/until.js";
import { waitForText } from "../support/zano-application.js";

const PASSWORD = "correct horse";

async function send(page: Page, address: string, amount: string): Promise<void> {
  await page.click("#btnWalletSend");
  await pay(page, address, amount);
  await waitUntilSent(page);
  await page.click("#navAccount");
}

/** Opens the application on "savings", and creates "friend". Both hold money. */
async function openWallet(t: TestContext) {
  const { page, network, dataFolder } = await startBitcoinApplication(t, {
    config: { spendConfirm: false },
  });
  const [wallet, friend] = ["savings", "friend"].map((name) =>
    network.createWallet(`${dataFolder}/${name}.btcw`, PASSWORD, { transactions: 4 }),
  );
  // The wallet file is created after the application has started, so its path is put into the
  // configuration and the page reloaded to bring up the unlock prompt for it.
  await page.evaluate(
    (lastWalletPath) => zano.configSet({ bitcoin: { lastWalletPath } }),
    wallet!.file,
  );
  await page.reload();
  await page.waitForSelector("#unlockOverlay:not(.hidden)");
  await page.type("#unlockPassword", PASSWORD);
  await page.keyboard.press("Enter");
  await waitForText(page, "#historyList", "Received BTC");
  return { page, network, wallet: wallet!, friend: friend! };
}

test("a payment that the network has dropped is sent again automatically, or given up by the user", async (t) => {
  const { page, network, friend } = await openWallet(t);

  await send(page, friend.address, "0.0005");
  await waitForText(page, "#historyList", "In mempool");
  const [lost] = network.mempool();
  network.drop(lost!.txid);
  // Nothing in the page is touched between the drop and this wait, so the payment can only return
  // by the wallet's own doing.
  await until("the payment is sent again", () => network.mempool().length > 0);

  // From here on the server refuses broadcasts. This must come before the second drop, or the
  // wallet could put the payment back before the notice appears.
  network.behaviour.broadcast = { takes: false, then: { refuse: "mempool min fee not met" } };
  network.drop(lost!.txid);
  await waitForText(page, "#historyList", "The network has dropped this payment, probably because");
  await page.locator("#historyList .rowNotice button").click();
  await page.locator('#giveUpConfirmDialog [value="give-up"]').click();
  await waitForText(page, "#historyList", "Payment given up");

  // A server may still have the first payment, but it can't be confirmed alongside the second.
  delete network.behaviour.broadcast;
  // The refusal is lifted first, so this payment reaches the mempool while the given-up one is
  // still in the history with a notice.
  await send(page, friend.address, "0.0004");
  await waitForText(page, "#historyList", "In mempool");
  const notice = await page.$eval("#historyList .rowNotice", (row) => row.textContent);
  // Once the second payment is on its way, the notice of the first must no longer carry these
  // warnings.
  assert.doesNotMatch(notice, /another address|not sent/);
  await page.locator("#historyList .rowNotice button").click();
  await page.waitForFunction(() => !document.querySelector("#historyList .rowNotice"));
  network.mine();
  await waitForText(page, "#historyList", "1/6 conf");
  // The second payment spent an input of the first, so even the original bytes are now refused.
  assert.throws(() => network.broadcast(lost!.bytes.toString("hex")), /inputs-missingorspent/);
});

test("an income keeps its note when the sender raises the fee", async (t) => {
  const { page, network, wallet } = await openWallet(t);
  const income = network.fund(wallet.address, 70_000n);
  await waitForText(page, "#historyList li:first-child", "Receiving BTC");
  await page.locator("#historyList li button").click();
  await page.locator('#historyList [aria-label="Edit private note"]').click();
  await page.locator("#txNoteInput").fill("January's rent");
  await page.click("#btnTxNoteSave");
  await waitForText(page, "#historyList li:first-child", "January's rent");

  const replacement = network.replace(income);
  // The note was already on the row before the replacement. Without waiting for the new
  // transaction id, the checks below could pass on the old row.
  await page.waitForFunction(
    async (txid) => (await bitcoin.history()).items[0]?.txid === txid,
    {},
    replacement,
  );
  network.mine();
  await waitForText(page, "#historyList li:first-child", "1/6 conf");
  await waitForText(page, "#historyList li:first-child", "Received BTC");
  await waitForText(page, "#historyList li:first-child", "January's rent");

  const takenBack = network.fund(wallet.address, 80_000n);
  await waitForText(page, "#historyList li:first-child", "Receiving BTC");
  network.drop(takenBack);
  // The 80,000 sat income has vanished, so the first row is again the earlier one of 70,000 sat,
  // which is 0.0007 BTC.
  await waitForText(page, "#historyList li:first-child", "+0.0007 BTC");
});
