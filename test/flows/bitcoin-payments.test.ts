import assert from "node:assert/strict";
import path from "node:path";
import { test } from "node:test";
import type { Page } from "puppeteer-core";
import { startElectrum } from "../../peers/electrum/index.js";
import { startBitcoinApplication } from "../support/bitcoin-application.js";
import { pay, waitForOutcome, waitUntilSent } from "../support/send-form.js";
import { temporaryFolder } from "../support/temporary-folder.js";
import { unlock, waitForText } from "../support/zano-application.js";

const PASSWORD = "correct horse";

const read = (page: Page, id: string) => page.$eval(`#${id}`, ({ textContent }) => textContent);

/** Returns once the password is entered; the engine still has to answer. */
async function payWithPassword(page: Page, address: string, amount: string): Promise<void> {
  await pay(page, address, amount);
  await page.waitForSelector("#pwdConfirmDialog[open]");
  await page.type("#pwdConfirmInput", PASSWORD);
  await page.keyboard.press("Enter");
}

test("a payment arrives with the chosen fee, and one that no server accepted is sent later", async (t) => {
  const folder = temporaryFolder();
  const electrum = await startElectrum();
  t.after(() => electrum.stop());
  const wallet = electrum.createWallet(path.join(folder, "savings.btcw"), PASSWORD);
  const [friend, shop] = ["friend", "shop"].map(
    (name) => electrum.createWallet(path.join(folder, `${name}.btcw`), PASSWORD).address,
  );
  // Two outputs of 0.05 BTC make up the 0.1 BTC that the sidebar has to show before the test goes
  // on.
  electrum.fund(wallet.address, 5_000_000n);
  electrum.fund(wallet.address, 5_000_000n);
  electrum.mine();
  const { page } = await startBitcoinApplication(t, {
    electrum,
    config: {
      bitcoin: {
        network: "signet",
        electrumServers: [electrum.server],
        lastWalletPath: wallet.file,
      },
    },
  });
  await unlock(page, PASSWORD);
  await waitForText(page, "#sidebarBalanceAmount", "0.1");
  await page.locator("#btnOpenSend").click();
  await page.locator("#feeCustomRate").fill("7.5");

  await payWithPassword(page, friend!, "0.01");
  await waitForOutcome(page, "Transaction sent");
  const [first] = electrum.mempool();
  // The page shows the size at the end of the fee line, so the expected fee follows from the
  // transaction that was really built.
  const size = Number(/(\d+) vB$/.exec(await read(page, "confirmFeeRate"))![1]);
  // The fee is rounded up to a whole satoshi: 141 vB at 7.5 sat/vB is 1057.5, so 1058 is paid.
  assert.equal(first!.feeSat, BigInt(Math.ceil(size * 7.5)));
  assert.ok(first!.outputs.some(({ valueSat }) => valueSat === 1_000_000n));
  await page.locator("#btnSaveRecipientAdd").click();
  await page.locator("#contactNameInput").fill("Friend");
  await page.click("#btnContactSave");
  await waitForText(page, "#contactBookList .rowTitle", "Friend");

  // The server now refuses the transaction and doesn't keep it, so the second payment exists only
  // in the wallet.
  electrum.behaviour.broadcast = { takes: false, then: { refuse: "server busy" } };
  await payWithPassword(page, shop!, "0.02");
  await waitUntilSent(page, "Payment not confirmed yet");
  assert.match(await read(page, "sendLog"), /^Payment not confirmed yet/);
  delete electrum.behaviour.broadcast;
  // The block confirms the first payment and takes it out of the mempool. What is found there
  // afterwards can only have been sent later.
  electrum.mine();
  // The log is emptied once the payment no longer needs a notice, which makes it the signal that
  // the mempool can be read.
  await page.waitForFunction(() => !document.getElementById("sendLog")!.textContent);
  const arrived = electrum.mempool().flatMap(({ outputs }) => outputs);
  assert.ok(arrived.some(({ valueSat }) => valueSat === 2_000_000n));
});

test("a payment that finds no connection is kept, and says that nothing was sent until there is one", async (t) => {
  const electrum = await startElectrum();
  t.after(() => electrum.stop());
  const folder = temporaryFolder();
  const wallet = electrum.createWallet(path.join(folder, "savings.btcw"), PASSWORD);
  const friend = electrum.createWallet(path.join(folder, "friend.btcw"), PASSWORD).address;
  electrum.fund(wallet.address, 5_000_000n);
  electrum.mine();
  const { page } = await startBitcoinApplication(t, {
    electrum,
    config: {
      bitcoin: {
        network: "signet",
        electrumServers: [electrum.server],
        lastWalletPath: wallet.file,
      },
    },
  });
  await unlock(page, PASSWORD);
  await waitForText(page, "#sidebarBalanceAmount", "0.05");
  await page.locator("#btnOpenSend").click();
  await pay(page, friend, "0.01");
  await page.waitForSelector("#pwdConfirmDialog[open]");
  // Refusing comes before disconnecting, because the wallet could otherwise reconnect at once. The
  // password dialog is already open, so the form had accepted the payment while there was still a
  // connection.
  electrum.behaviour.connections = "refused";
  electrum.disconnect();
  await page.type("#pwdConfirmInput", PASSWORD);
  await page.keyboard.press("Enter");
  await waitForText(page, "#sendLog", "Nothing was sent. Not connected to an Electrum server");
  // The message claims that nothing was sent, and the server's empty mempool confirms it.
  assert.deepEqual(electrum.mempool(), []);

  delete electrum.behaviour.connections;
  // The notice has to go by itself when the connection is back, without another attempt to pay.
  await page.waitForFunction(() => !document.getElementById("sendLog")!.textContent);
  // Leaving the view and coming back shows that the amount survives in the form.
  await page.click("#btnOpenReceive");
  await page.click("#btnOpenSend");
  assert.equal(
    await page.$eval("#sendAmount", (field) => (field as HTMLInputElement).value),
    "0.01",
  );
});
