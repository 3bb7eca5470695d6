import assert from "node:assert/strict";
import path from "node:path";
import { test } from "node:test";
import { setTimeout as delay } from "node:timers/promises";
import { startElectrum } from "../../peers/electrum/index.js";
import { startSwapExchanges } from "../../peers/swap-exchanges/index.js";
import { formatAddress } from "../../peers/zano-address.js";
import { startBitcoinApplication } from "../support/bitcoin-application.js";
import { temporaryFolder } from "../support/temporary-folder.js";
import { unlock, waitForText } from "../support/zano-application.js";

const PASSWORD = "correct horse";
const FRIEND = formatAddress(Buffer.alloc(64, 3));

test("a swap whose deposit went out as the application died is found again, and paid once", async (t) => {
  const ends: (() => unknown)[] = [];
  // The last one first: both applications work in the one folder.
  t.after(async () => {
    for (const end of ends.reverse()) await end();
  });
  const after = (end: () => unknown) => void ends.push(end);
  const dataFolder = temporaryFolder();
  const electrum = await startElectrum({ network: "mainnet" });
  after(() => electrum.stop());
  const exchanges = await startSwapExchanges();
  after(() => exchanges.stop());
  const wallet = electrum.createWallet(path.join(dataFolder, "savings.btcw"), PASSWORD);
  electrum.fund(wallet.address, 5_000_000n);
  electrum.mine();
  const bitcoin = {
    network: "mainnet",
    electrumServers: [electrum.server],
    lastWalletPath: wallet.file,
  };
  async function start() {
    const config = { bitcoin, zavarPartnerProxyBase: exchanges.url };
    const application = await startBitcoinApplication({ after }, { electrum, config, dataFolder });
    await unlock(application.page, PASSWORD);
    await waitForText(application.page, "#sidebarBalanceAmount", "0.0");
    await application.page.click("#navSwap");
    return application;
  }

  const { page, crash } = await start();
  await page.locator("#extFromAmount").fill("0.01");
  await page.locator("#extDestAddressInput").fill(FRIEND);
  await page.locator("#btnExtSwapCreate:enabled").click();
  await page.locator("#btnExtSwapPayNow").click();
  await waitForText(page, "#extPayConfirmDialog[open]", "0.01 BTC");
  await page.click('#extPayConfirmDialog [value="pay"]');
  await page.waitForSelector("#pwdConfirmDialog[open]");
  await page.type("#pwdConfirmInput", PASSWORD);
  electrum.behaviour.broadcast = { takes: true, then: "silence" };
  await page.keyboard.press("Enter");
  while (electrum.mempool().length === 0) await delay(5);
  await crash();
  delete electrum.behaviour.broadcast;
  const [order] = exchanges.orders.values();
  const [payment] = electrum.mempool();
  assert.ok(payment!.outputs.some(({ valueSat }) => valueSat === 1_000_000n));

  const { page: later } = await start();
  await waitForText(later, "#extPayStatus", "may have been sent");
  assert.equal(await later.$("#btnExtSwapPayNow"), null);
  Object.assign(order!, { status: "success", depositHash: payment!.txid });
  await waitForText(later, "#externalSwapCard", "Swap complete");
  await waitForText(later, "#swapHistoryList", "Complete");
  assert.equal(electrum.requests.get("blockchain.transaction.broadcast"), 1);
});
