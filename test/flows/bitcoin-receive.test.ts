/*
 * Pays the address shown in the Receive view twice: once when the requested amount has been left
 * alone for a while, and once in the middle of typing. The first payment must clear the amount,
 * the second must leave it.
 */
import assert from "node:assert/strict";
import path from "node:path";
import { test } from "node:test";
import { setTimeout as sleep } from "node:timers/promises";
import { startElectrum } from "../../peers/electrum/index.js";
import { startBitcoinApplication } from "../support/bitcoin-application.js";
import { temporaryFolder } from "../support/temporary-folder.js";
import { unlock, unlocked, waitForText } from "../support/zano-application.js";

const PASSWORD = "correct horse";

test("a request ends with its payment, unless the next one is already being typed", async (t) => {
  const electrum = await startElectrum();
  t.after(() => electrum.stop());
  const wallet = electrum.createWallet(path.join(temporaryFolder(), "shop.btcw"), PASSWORD);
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
  await unlocked(page);
  await waitForText(page, "#sidebarStatusText", "Connected");
  await page.click("#btnOpenReceive");
  await waitForText(page, "#receiveFreshHint", "Share this Bitcoin address");

  const read = (id: string) => page.$eval(`#${id}`, (field) => (field as HTMLInputElement).value);
  // Pays whatever address is shown and returns when a different one has taken its place, which is
  // how the page shows that it has noticed the payment.
  const receive = async (amountSat: bigint) => {
    const address = await read("receiveAddress");
    electrum.fund(address, amountSat);
    await page.waitForFunction(
      (paid) => document.querySelector<HTMLInputElement>("#receiveAddress")!.value !== paid,
      {},
      address,
    );
  };

  await page.click("#recvRequestAmount");
  await page.keyboard.type("0.01");
  await waitForText(page, "#receiveQrCaption", "Scan to pay 0.01 BTC");
  // The pause separates the two cases: an amount typed this long ago counts as finished, not as
  // still being typed.
  await sleep(5_000);
  await receive(1_000_000n);
  assert.equal(await read("recvRequestAmount"), "");
  await waitForText(page, "#receiveQrCaption", "Scan to send BTC");

  await page.keyboard.type("0.0");
  await receive(3_000_000n);
  // Nothing is clicked in between, so the field must have kept both its focus and its text: "0.0"
  // and "2" make 0.02.
  await page.keyboard.type("2");
  await waitForText(page, "#receiveQrCaption", "Scan to pay 0.02 BTC");
});
