/*
 * Drives the Swap view through a page while local servers play the exchanges, the swap server and
 * the Zano network. The first three tests order ZANO at an exchange, to be paid from outside to a
 * deposit address; the last two swap on the chain itself, behind a confirmation and a password.
 * The tests hold the exchange server's own order objects, so they move a swap along by changing
 * `status` and then wait for the page to notice. The servers start before the application, because
 * it has to be given their URLs.
 */
import assert from "node:assert/strict";
import path from "node:path";
import { test } from "node:test";
import type { Page } from "puppeteer-core";
import {
  STABLECOIN_SITE_URL,
  SWAP_BOT_ADDRESS,
  ZANO_ASSET_IDS,
} from "../../app/contract/build-settings.js";
import { startIonicSwapServer } from "../../peers/ionic-swap-server/index.js";
import { startSwapExchanges } from "../../peers/swap-exchanges/index.js";
import { formatAddress } from "../../peers/zano-address.js";
import { startZanoNetwork } from "../../peers/zano-network.js";
import { ZANO_ASSET_ID } from "../../peers/zano-node/index.js";
import { startFocusedApplication } from "../support/application.js";
import { lastFirst } from "../support/last-first.js";
import { temporaryFolder } from "../support/temporary-folder.js";
import {
  PASSWORD,
  startOnWallet,
  startZanoApplication,
  unlock,
  unlocked,
  waitForText,
} from "../support/zano-application.js";

/** Opens the Swap view once the wallet's 40 ZANO and 250 qUSD have arrived. */
async function openSwap(page: Page): Promise<void> {
  await unlock(page);
  await unlocked(page);
  // The Swap view opens only after the balance shows, so that a test that spends 100 of the 250
  // qUSD doesn't run against a wallet that still looks empty.
  await waitForText(page, "#sidebarBalanceAmount", "250");
  await page.locator("#navSwap").click();
}

test("bitcoin sent by hand arrives as ZANO, even if the application dies in between", async (context) => {
  const t = lastFirst(context);
  const exchanges = await startSwapExchanges();
  t.after(() => exchanges.stop());
  // Points the application at the local exchanges, so that the orders it creates turn up in
  // `exchanges.orders`.
  const config = { zavarPartnerProxyBase: exchanges.url };
  const first = await startZanoApplication(t, { config });
  const { network, wallet, dataFolder } = first;

  await openSwap(first.page);
  await first.page.locator("#extFromCoin").click();
  // The label limits the text match to one list of the open dialog; "BTC" elsewhere on the page
  // can't be hit.
  await first.page.locator('dialog[open] [aria-label="All assets"] ::-p-text(BTC)').click();
  await first.page.locator("#extFromAmount").fill("0.01");
  await first.page.locator("#btnExtSwapCreate:enabled").click();
  await first.page.waitForSelector("#extDepositQr img");
  // The QR code is on the page, so the server has the order by now. This is the server's own
  // object: what the test writes to it later is what the application gets to see.
  const order = [...exchanges.orders.values()][0]!;
  assert.equal(order.payoutAddress, wallet.address);
  await waitForText(first.page, "#extDepositAddress", order.depositAddress);
  await waitForText(first.page, "#swapHistoryList", "Waiting");
  // The order moves on only while the application is down. After the restart, the swap can be
  // known only from what was stored before the crash, and its new state only from the exchange.
  await first.crash();
  Object.assign(order, { status: "exchanging", depositHash: "ab".repeat(32) });

  const { page } = await startFocusedApplication(t, { dataFolder, env: network.env });
  await openSwap(page);
  await waitForText(page, "#externalSwapCard", "Exchanging");
  // A user who still saw the address might pay again.
  assert.equal(await page.$("#extDepositAddress"), null);
  // Starting over clears the card for a new swap, but the running one must stay in the history.
  await page.click("#btnExtSwapStartOver");
  await page.waitForSelector("#extFromAmount");
  await waitForText(page, "#swapHistoryList", "Exchanging");

  // At 12 decimals this is 59.7 ZANO. With the 40 that the wallet already has, it makes the 99.7
  // that the sidebar must show at the end. The payout is on the network before the order names its
  // hash.
  const payoutHash = network.fund(order.payoutAddress, 59_700_000_000_000n);
  Object.assign(order, { status: "success", payoutHash });
  // The entry in the history brings the order back to the card, which had gone to an empty form.
  await page.click("#swapHistoryList button");
  await waitForText(page, "#externalSwapCard", "Swap complete");
  await waitForText(page, "#swapHistoryList", "Complete");
  await waitForText(page, "#sidebarBalanceSub", "99.7 ZANO");
});

test("bitcoin that an exchange account sends too late still arrives, and isn't sent twice unasked", async (t) => {
  const exchanges = await startSwapExchanges();
  t.after(() => exchanges.stop());
  const config = { zavarPartnerProxyBase: exchanges.url };
  const { page } = await startZanoApplication(t, { config });
  await openSwap(page);
  await page.locator("#extFromCoin").click();
  await page.locator('dialog[open] [aria-label="All assets"] ::-p-text(BTC)').click();
  await page.locator("#extFromAmount").fill("0.01");
  await page.locator("#btnExtSwapCreate:enabled").click();
  await page.waitForSelector("#extDepositQr img");
  const [order] = exchanges.orders.values();
  // Expiry isn't the end of an order: the money may already be on its way, so the card must not
  // call the swap failed.
  order!.status = "expired";
  await waitForText(page, "#extStatusLine", "If you sent your 0.01 BTC, it may still carry out");

  // The form keeps the coin and the amount, since the button becomes enabled without any typing.
  // One more click would therefore order the same swap again, and that is what the dialog has to
  // stop.
  await page.click("#btnExtSwapStartOver");
  await page.locator("#btnExtSwapCreate:enabled").click();
  await waitForText(page, "#swapAgainDialog[open]", "if you have paid for it, Exolix may still");
  // Enter takes the dialog's preselected answer, which must be the cautious one: the form comes
  // back and the server still has a single order.
  await page.keyboard.press("Enter");
  await page.waitForSelector("#btnExtSwapCreate:enabled");
  assert.equal(exchanges.orders.size, 1);

  // The same order goes from expired to success, so the application has to accept a change out of
  // a state that looks final.
  order!.status = "success";
  await page.click("#swapHistoryList button");
  await waitForText(page, "#externalSwapCard", "Swap complete");
});

test("a wallet whose only money is qUSD is led to its first ZANO", async (t) => {
  const exchanges = await startSwapExchanges();
  t.after(() => exchanges.stop());
  const network = await startZanoNetwork({ speed: 20 });
  t.after(() => network.stop());
  const wallet = network.createWallet(path.join(temporaryFolder(), "first.zan"), PASSWORD);
  // qUSD has 4 decimals, so this is 2,500,000 units. The wallet gets no ZANO at all, and without
  // ZANO it can't pay for a transaction.
  network.fund(wallet.address, 250n * 10n ** 4n, ZANO_ASSET_IDS.qUSD);
  network.mine(20);
  const config = { zavarPartnerProxyBase: exchanges.url };
  const { page } = await startOnWallet(t, network, wallet.file, { config });
  await unlock(page);
  await unlocked(page);
  await waitForText(page, "#sidebarBalanceAmount", "250");

  await page.locator("#btnOpenSend").click();
  await waitForText(page, "#sendBalanceMax", "250 qUSD");
  // Any well-formed address will do, made here from 64 bytes for its two 32-byte keys, because the
  // payment is refused for want of ZANO.
  await page.locator("#sendAddress").fill(formatAddress(Buffer.alloc(64, 1)));
  await page.locator("#sendAmount").fill("25");
  await page.click("#btnSend");
  await waitForText(page, "#sendLog", "this wallet has 0 ZANO");
  // Reads both coin buttons in one go. They come in document order, so joining them gives the
  // direction of the swap as well.
  const getPair = () =>
    page.$$eval("#extFromCoin, #extToCoin", (buttons) =>
      buttons.map((button) => button.textContent.trim()),
    );
  // The way out of the refusal must offer a coin from outside the wallet. Swapping its qUSD on the
  // chain would need ZANO too, as the next step shows.
  await page.click("#btnSendGetZano");
  await page.waitForSelector("#extFromAmount");
  assert.match((await getPair()).join(" to "), /^BTC.* to ZANO$/);

  await page.click("#extFromCoin");
  await page.locator('dialog[open] [aria-label="Zano Network"] ::-p-text(qUSD)').click();
  await page.locator("#extFromAmount").fill("100");
  await waitForText(page, "#extMinNote", "this wallet has 0 ZANO");
  await page.click("#btnExtSwapGetCoin");
  // The button goes away once the pair has changed; reading the pair sooner could still find qUSD.
  await page.waitForFunction(() => !document.getElementById("btnExtSwapGetCoin"));
  assert.match((await getPair()).join(" to "), /^BTC.* to ZANO$/);

  await page.locator("#extFromAmount").fill("0.01");
  await page.locator("#btnExtSwapCreate:enabled").click();
  await page.waitForSelector("#extDepositQr img");
  const order = [...exchanges.orders.values()][0]!;
  assert.equal(order.payoutAddress, wallet.address);
});

test("swaps qUSD for ZANO on the Zano chain itself", async (t) => {
  // At prices of 1 and 10, 100 qUSD are worth 10 ZANO, the amount that the confirmation must name.
  const server = await startIonicSwapServer({
    assets: [
      { ticker: "qUSD", id: ZANO_ASSET_IDS.qUSD, decimals: 4, price: 1 },
      { ticker: "ZANO", id: ZANO_ASSET_ID, decimals: 12, price: 10 },
    ],
    // `application` is declared further down, since it needs the server's URL. That works because
    // this function reads it only when a swap completes, long after the assignment.
    completeSwap: (proposal) => application.network.completeSwap(proposal),
  });
  t.after(() => server.stop());
  // Ten minutes, so that no offer runs out while the test goes through the dialogs.
  server.behaviour.offerLastsMs = 10 * 60_000;
  const standIns = { [STABLECOIN_SITE_URL]: server.url };
  const application = await startZanoApplication(t, { standIns });
  const { page, network } = application;

  await openSwap(page);
  await page.locator("#extFromAmount").fill("100");
  await page.locator("#btnExtSwapCreate:enabled").click();
  await waitForText(page, "#swapConfirmDialog[open]", "10 ZANO");
  await page.click("#btnSwapConfirmYes");
  await page.locator("#pwdConfirmInput").fill(PASSWORD);
  await page.keyboard.press("Enter");
  await waitForText(page, "#externalSwapCard", "Swap complete");
  await waitForText(page, "#swapHistoryList", "100 qUSD → 10 ZANO");
  await waitForText(page, "#sidebarBalanceAmount", "150");
  // 40 ZANO plus the 10 received, less a fee of 0.01.
  await waitForText(page, "#sidebarBalanceSub", "49.99 ZANO");
  // Checks the chain and not just the page: the bot got exactly one payment, of 1,000,000 units,
  // which are 100 qUSD at 4 decimals. A second payment would make the list longer and fail the
  // test.
  const received = network.paymentsTo(SWAP_BOT_ADDRESS).map(({ output }) => output);
  assert.deepEqual(
    received.map(({ assetId, amount }) => [assetId, amount]),
    [[ZANO_ASSET_IDS.qUSD, 1_000_000n]],
  );
});

test("after a lost answer, the next confirmation shows its warning and its buttons together", async (t) => {
  const server = await startIonicSwapServer({
    assets: [
      { ticker: "qUSD", id: ZANO_ASSET_IDS.qUSD, decimals: 4, price: 1 },
      { ticker: "ZANO", id: ZANO_ASSET_ID, decimals: 12, price: 10 },
    ],
    // No money moves on the network here; the test is about what the page says when the outcome is
    // unknown.
    completeSwap: () => "ab".repeat(32),
  });
  t.after(() => server.stop());
  server.behaviour.offerLastsMs = 10 * 60_000;
  // The application accepts the offer but never gets the answer. It can't tell whether the swap
  // went through, so it may report neither success nor failure.
  server.behaviour.losesAcceptance = "resets";
  const { page } = await startZanoApplication(t, {
    standIns: { [STABLECOIN_SITE_URL]: server.url },
  });
  // The small window gives the last check its point: in a low one, a long warning could push the
  // buttons out of sight.
  await page.setViewport({ width: 960, height: 600 });

  await openSwap(page);
  await page.locator("#extFromAmount").fill("100");
  await page.locator("#btnExtSwapCreate:enabled").click();
  await page.locator("#btnSwapConfirmYes").click();
  await page.locator("#pwdConfirmInput").fill(PASSWORD);
  await page.keyboard.press("Enter");
  await waitForText(page, "#externalSwapCard", "may have been sent");
  await waitForText(page, "#swapHistoryList", "Not confirmed");

  await page.locator("#extFromAmount").fill("100");
  await page.locator("#btnExtSwapCreate:enabled").click();
  await waitForText(page, "#swapConfirmDialog[open]", "may already have gone out");
  for (const part of [".notice", "#btnSwapConfirmYes"]) {
    const element = (await page.$(`#swapConfirmDialog ${part}`))!;
    // A threshold of 1 asks for the whole element to be in view, not just an edge of it. The
    // selector serves as the message, to tell which of the two was cut off.
    assert.ok(await element.isIntersectingViewport({ threshold: 1 }), part);
  }
});
