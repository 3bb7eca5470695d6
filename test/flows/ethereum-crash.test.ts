/*
 * Runs the wallet against a local Ethereum network whose endpoint takes a payment but leaves the
 * reply hanging, then crashes the application and starts it again. The second start has to find
 * the payment from the shared data folder and the network, and the chain must hold it once. The
 * network outlives both runs, so its list of received transactions spans the crash.
 */
import assert from "node:assert/strict";
import path from "node:path";
import { test } from "node:test";
import { startEthereum } from "../../peers/ethereum/index.js";
import { startEthereumApplication } from "../support/ethereum-application.js";
import { lastFirst } from "../support/last-first.js";
import { pay } from "../support/send-form.js";
import { temporaryFolder } from "../support/temporary-folder.js";
import { until } from "../support/until.js";
import { unlock, waitForText } from "../support/zano-application.js";

const PASSWORD = "correct horse";
const ETHER = 10n ** 18n;
/** An address that belongs to none of the test's wallets. */
const SHOP = `0x${"5a".repeat(20)}`;

test("a payment whose reply was lost before a crash is found again, and not repeated", async (context) => {
  const t = lastFirst(context);
  const dataFolder = temporaryFolder();
  const ethereum = await startEthereum();
  t.after(() => ethereum.stop());
  const wallet = ethereum.createWallet(path.join(dataFolder, "savings.ethw"), PASSWORD);
  await ethereum.fund(wallet.address, ETHER);
  await ethereum.mine();
  // Both runs get the same data folder, wallet file and network. With spendConfirm off, a payment
  // needs no password dialog.
  async function start() {
    const settings = { ...ethereum.settings.ethereum, lastWalletPath: wallet.file };
    const config = { spendConfirm: false, ethereum: settings };
    const application = await startEthereumApplication(t, { ethereum, config, dataFolder });
    await unlock(application.page, PASSWORD);
    return application;
  }

  const first = await start();
  await waitForText(first.page, "#sidebarAccountCard", "1 ETH");
  await first.page.click("#btnOpenSend");
  const [{ behaviour, received }] = ethereum.endpoints as [(typeof ethereum.endpoints)[0]];
  // Set before paying, so that the endpoint gets the transaction while the wallet learns nothing.
  behaviour.broadcast = { takes: true, then: "hangs" };
  await pay(first.page, SHOP, "0.25");
  // Crashing any earlier could lose the payment itself, not just its reply.
  await until("an endpoint has the payment", () => received.length > 0);
  await first.crash();
  behaviour.broadcast = undefined;

  const { page } = await start();
  // Nothing has been mined since the payment, so this entry is still unconfirmed.
  await waitForText(page, "#historyList", "Sent ETH");
  await ethereum.mine();
  await page.locator("#btnRefresh").click();
  await waitForText(page, "#historyList", "1/12 conf");
  // It may have been sent again, but as the same transaction, which pays only once.
  assert.equal(new Set(received.map(({ hash }) => hash)).size, 1);
  assert.equal(await ethereum.balanceOf(SHOP), ETHER / 4n);
  // The count at "latest" covers mined transactions, so a second payment under the next nonce
  // would make it 2.
  assert.equal(Number(await ethereum.rpc("eth_getTransactionCount", wallet.address, "latest")), 1);
});
