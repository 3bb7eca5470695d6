import assert from "node:assert/strict";
import { once } from "node:events";
import { type AddressInfo, createServer } from "node:net";
import path from "node:path";
import { test } from "node:test";
import { setTimeout as delay } from "node:timers/promises";
import type { Page } from "puppeteer-core";
import { BITCOIN_BLOCK, FIRST_HEADERS } from "../../peers/electrum/first-headers.js";
import { startElectrum } from "../../peers/electrum/index.js";
import { startBitcoinApplication } from "../support/bitcoin-application.js";
import { lastFirst } from "../support/last-first.js";
import { saveSeed } from "../support/save-seed.js";
import { pay, waitUntilSent } from "../support/send-form.js";
import { temporaryFolder } from "../support/temporary-folder.js";
import { waitForText } from "../support/zano-application.js";

const PASSWORD = "correct horse";
/** A signet address that belongs to none of the test's wallets. */
const SHOP = "tb1qw508d6qejxtdg4y5r3zarvary0c5xw7kxpjzsx";
const read = (page: Page, selector: string) => page.$eval(selector, (found) => found.textContent);
const view = (page: Page, name: string) => page.waitForSelector(`#${name}View:not(.hidden)`);

async function fill(page: Page, fields: Record<string, string>): Promise<void> {
  for (const [id, text] of Object.entries(fields)) await page.locator(`#${id}`).fill(text);
}

/**
 * Only enters the password. Callers wait for the outcome they expect, since an unlocked wallet may
 * have no connection yet.
 */
async function unlock(page: Page): Promise<void> {
  await page.waitForSelector("#unlockOverlay:not(.hidden)");
  await page.type("#unlockPassword", PASSWORD);
  await page.keyboard.press("Enter");
}

test("a new Bitcoin wallet receives, pays, and is restored on another computer", async (t) => {
  const electrum = await startElectrum();
  t.after(() => electrum.stop());
  const { page, quit } = await startBitcoinApplication(t, { electrum });
  await view(page, "welcome");
  await page.click("#btnWelcomeCreate");
  await fill(page, { createName: "savings", createPassword: PASSWORD, createPassword2: PASSWORD });
  await page.keyboard.press("Enter");
  // One word per line here, and capitals in the restore form below: the phrase must be understood
  // in both respects.
  const phrase = (await saveSeed(page)).join("\n");
  await view(page, "account");
  const { address } = await page.evaluate(() => bitcoin.receiveAddress());

  electrum.fund(address, 150_000n);
  await waitForText(page, "#historyList", "In mempool");
  electrum.mine();
  await waitForText(page, "#historyList", "1/6 conf");

  await page.click("#btnWalletSend");
  await page.locator("#feeCustomRate").fill("3");
  await pay(page, SHOP, "0.0005");
  await page.waitForSelector("#pwdConfirmDialog[open]");
  await page.type("#pwdConfirmInput", PASSWORD);
  await page.keyboard.press("Enter");
  await waitUntilSent(page);
  const { feeSat } = electrum.mempool()[0]!;
  // 150,000 sat came in and 50,000 went out, so the rest is 100,000 less the fee. With a fee of
  // 423 sat this is 99,577, shown as 0.00099577. The prefix fits as long as five digits remain.
  const balance = `0.000${100_000n - feeSat}`;
  // This is the second block for the income and the first for the payment, which explains 2/6 and
  // 1/6 below.
  electrum.mine();

  await page.click("#navLock");
  await unlock(page);
  await waitForText(page, "#sidebarBalanceAmount", balance);
  await waitForText(page, "#historyList", "2/6 conf");
  // The list is read only once below, so the test first waits until both rows have reached their
  // final text.
  await waitForText(page, "#historyList", "Sent BTC1/6 conf");
  const history = await read(page, "#historyList");
  assert.match(history, /Sent BTC1\/6 conf.*Received BTC2\/6 conf/s);
  await quit();

  // No data folder is passed on, so the phrase and the server are all that the second application
  // has in common with the first.
  const other = await startBitcoinApplication(t, { electrum });
  await view(other.page, "welcome");
  await other.page.click("#btnWelcomeRestore");
  await fill(other.page, {
    restoreSeed: phrase.toUpperCase(),
    restorePassword: PASSWORD,
    restorePassword2: PASSWORD,
  });
  await other.page.click("#btnRestoreConfirm");
  await view(other.page, "account");
  await waitForText(other.page, "#sidebarBalanceAmount", balance);
  await waitForText(other.page, "#historyList", "2/6 conf");
  // The restored wallet must arrive at the very same text, though it can learn of the transactions
  // only from the server.
  assert.equal(await read(other.page, "#historyList"), history);
  assert.equal(await other.page.$("dialog[open]"), null);
});

test("a new wallet shows its phrase and address without any server, and connects later", async (t) => {
  // This server accepts connections but doesn't say a word, so the wallet stays in the connecting
  // state instead of getting an error. Port 0 lets the system choose a free one.
  const silent = createServer().listen(0, "127.0.0.1");
  t.after(() => silent.close());
  await once(silent, "listening");
  const { port } = silent.address() as AddressInfo;
  const { page, network } = await startBitcoinApplication(t, {
    config: { bitcoin: { network: "signet", electrumServers: [{ host: "127.0.0.1", port }] } },
  });
  await view(page, "welcome");
  await page.click("#btnWelcomeCreate");
  await fill(page, { createPassword: PASSWORD, createPassword2: PASSWORD });
  await page.keyboard.press("Enter");
  await page.waitForSelector("#seedBackupView:not(.hidden)");
  // Another Enter must neither copy the phrase nor close it.
  assert.equal(await page.evaluate(() => document.activeElement!.tagName), "H1");
  await saveSeed(page);
  assert.match((await page.evaluate(() => bitcoin.receiveAddress())).address, /^tb1q/);
  await waitForText(page, "#sidebarStatusText", "Connecting…");

  await page.click("#navLock");
  // The server is changed while the wallet is locked, and the next unlock has to use the new one.
  await page.evaluate(
    (server) => zano.configSet({ bitcoin: { electrumServers: [server] } }),
    network.server,
  );
  await unlock(page);
  await waitForText(page, "#sidebarStatusText", "Connected");
});

test("an unsaved phrase is offered again after a crash, until it is saved", async (context) => {
  const t = lastFirst(context);
  const dataFolder = temporaryFolder();
  const electrum = await startElectrum();
  t.after(() => electrum.stop());
  const first = await startBitcoinApplication(t, { electrum, dataFolder });
  await view(first.page, "welcome");
  await first.page.click("#btnWelcomeCreate");
  await fill(first.page, { createPassword: PASSWORD, createPassword2: PASSWORD });
  await first.page.keyboard.press("Enter");
  await view(first.page, "seedBackup");
  const words = await first.page.$$eval("#seedBackupWords li", (all) => all.length);
  // The configuration is read before the crash and given to the second start, so that it opens the
  // same wallet.
  const { bitcoin } = await first.page.evaluate(() => zano.configGet());
  await first.crash();

  const { page } = await startBitcoinApplication(t, { electrum, dataFolder, config: { bitcoin } });
  await unlock(page);
  await page.locator("#unsavedSeedDialog .primary").click();
  // The phrase must be complete after the crash, with as many words as were on screen before it.
  assert.equal((await saveSeed(page)).length, words);
  await view(page, "account");

  await page.click("#navLock");
  await unlock(page);
  await waitForText(page, "#sidebarStatusText", "Connected");
  // Notices after an unlock appear within a second.
  await delay(1500);
  assert.equal(await page.$("dialog[open]"), null);
});

test("says that the user's server is out of date, and later that it has moved to another coin", async (t) => {
  const electrum = await startElectrum({ network: "mainnet" });
  t.after(() => electrum.stop());
  const dataFolder = temporaryFolder();
  const { file } = electrum.createWallet(path.join(dataFolder, "savings.btcw"), PASSWORD);
  const newestBlock = "blockchain.headers.subscribe";
  // Each entry replaces the server's true answer to one request. The first makes the chain begin
  // like mainnet, so the wallet accepts the network; the second claims an old block as the newest.
  const lies: NonNullable<typeof electrum.behaviour.lies> = {
    "blockchain.block.header": () => FIRST_HEADERS.mainnet.toString("hex"),
    [newestBlock]: () => ({ height: 840_000, hex: BITCOIN_BLOCK }),
  };
  electrum.behaviour.lies = lies;
  const bitcoin = {
    network: "mainnet",
    electrumServers: [electrum.server],
    lastWalletPath: file,
  };
  const { page } = await startBitcoinApplication(t, { electrum, dataFolder, config: { bitcoin } });
  await unlock(page);
  await waitForText(page, "#sidebarStatusText", "Server is out of date");
  const advice = await page.$eval("#sidebarStatusPill", (pill) => pill.getAttribute("title"));
  // Block 840,000 was mined minutes after midnight UTC on 20 April 2024, so the local date depends
  // on the time zone.
  assert.match(advice!, /newest block is from April (19|20), 2024/);

  delete lies[newestBlock];
  electrum.mine();
  await waitForText(page, "#sidebarStatusText", "Server of another network");
});
