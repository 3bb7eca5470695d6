/*
 * Crashes the application after the server has taken a payment but before it has replied, then
 * starts it again on the same folder and server. The second run first has to show the payment
 * without a connection, then match it with the server's copy.
 */
import assert from "node:assert/strict";
import path from "node:path";
import { test } from "node:test";
import { startElectrum } from "../../peers/electrum/index.js";
import { startBitcoinApplication } from "../support/bitcoin-application.js";
import { lastFirst } from "../support/last-first.js";
import { pay } from "../support/send-form.js";
import { temporaryFolder } from "../support/temporary-folder.js";
import { until } from "../support/until.js";
import { unlock, waitForText } from "../support/zano-application.js";

const PASSWORD = "correct horse";

test("a payment whose reply was lost before a crash is found again, and not repeated", async (context) => {
  const t = lastFirst(context);
  const dataFolder = temporaryFolder();
  const electrum = await startElectrum();
  t.after(() => electrum.stop());
  const [wallet, friend] = ["savings", "friend"].map((name) =>
    electrum.createWallet(path.join(dataFolder, `${name}.btcw`), PASSWORD, { transactions: 4 }),
  );
  const bitcoin = {
    network: "signet",
    electrumServers: [electrum.server],
    lastWalletPath: wallet!.file,
  };
  async function start() {
    const config = { spendConfirm: false, bitcoin };
    const application = await startBitcoinApplication(t, { electrum, config, dataFolder });
    await unlock(application.page, PASSWORD);
    return application;
  }

  const first = await start();
  await waitForText(first.page, "#sidebarBalanceAmount", "0.004");
  await first.page.click("#btnWalletSend");
  // The server keeps the transaction but doesn't answer, so the wallet can't know whether its
  // payment got through.
  electrum.behaviour.broadcast = { takes: true, then: "silence" };
  await pay(first.page, friend!.address, "0.0005");
  // Crashing earlier could mean that the payment never left the application, which is another
  // case.
  await until("the server has the payment", () => electrum.mempool().length > 0);
  await first.crash();
  const { txid, feeSat } = electrum.mempool()[0]!;

  // Until the wallet has a server again, it relies on its own record.
  electrum.behaviour.connections = "refused";
  const { page } = await start();
  await waitForText(page, "#historyList", "Not confirmed by the network");
  delete electrum.behaviour.connections;
  await waitForText(page, "#historyList", "In mempool");
  // Four transactions gave 400,000 sat, and 50,000 were paid. With a fee of 141 sat, 349,859
  // remain, shown as 0.00349859.
  await waitForText(page, "#sidebarBalanceAmount", `0.00${350_000n - feeSat}`);
  electrum.mine();
  await waitForText(page, "#historyList", "1/6 conf");
  assert.equal(electrum.transaction(txid)?.height, electrum.chain.height());
  // The server outlives both runs, so this count would also include a repeated broadcast by the
  // second one.
  assert.equal(electrum.requests.get("blockchain.transaction.broadcast"), 1);
});
