import assert from "node:assert/strict";
import path from "node:path";
import { type TestContext, test } from "node:test";
import type { Page } from "puppeteer-core";
import type { SwapStatus } from "../../app/contract/records/swap.js";
import { startElectrum } from "../../peers/electrum/index.js";
import { startSwapExchanges } from "../../peers/swap-exchanges/index.js";
import { formatAddress } from "../../peers/zano-address.js";
import { startBitcoinApplication } from "../support/bitcoin-application.js";
import { lastFirst } from "../support/last-first.js";
import { pay } from "../support/send-form.js";
import { temporaryFolder } from "../support/temporary-folder.js";
import { until } from "../support/until.js";
import { unlock, waitForText } from "../support/zano-application.js";

const PASSWORD = "correct horse";
/**
 * Two valid addresses that differ, so a payout to the wrong one can be told apart from a malformed
 * one.
 */
const FRIEND = formatAddress(Buffer.alloc(64, 3));
const STRANGER = formatAddress(Buffer.alloc(64, 4));
const DEPOSIT = "bc1qw508d6qejxtdg4y5r3zarvary0c5xw7kv8f3t4";
/** An address on the XRP Ledger. */
const OWN_XRP = "rHb9CJAWyB4rj91VRWn96DkukG4bwdtyTh";
/**
 * The path serves both to override the exchange's answer and to find the request that the
 * application sent.
 */
const CREATE = "/desktop/swap/create";

/** A wallet with 0.05 BTC; `start` opens it to swap 0.01 BTC. */
async function prepareSwap(t: Pick<TestContext, "after">) {
  const dataFolder = temporaryFolder();
  const electrum = await startElectrum({ network: "mainnet" });
  t.after(() => electrum.stop());
  const exchanges = await startSwapExchanges();
  t.after(() => exchanges.stop());
  const wallet = electrum.createWallet(path.join(dataFolder, "savings.btcw"), PASSWORD);
  electrum.fund(wallet.address, 5_000_000n);
  electrum.mine();
  const bitcoin = {
    network: "mainnet",
    electrumServers: [electrum.server],
    lastWalletPath: wallet.file,
  };
  // Can be called again after a crash: each start uses the same data folder, server and exchange,
  // so what the later application knows comes from its own files and from these peers.
  async function start() {
    const config = { bitcoin, zavarPartnerProxyBase: exchanges.url };
    const application = await startBitcoinApplication(t, { electrum, config, dataFolder });
    await unlock(application.page, PASSWORD);
    // Matches 0.05 as well as the 0.039… left after a deposit, so it suits the first start and the
    // later ones.
    await waitForText(application.page, "#sidebarBalanceAmount", "0.0");
    await application.page.locator("#navSwap").click();
    return application;
  }
  return { electrum, exchanges, wallet, start };
}

async function fillForm(page: Page): Promise<void> {
  await page.locator("#extFromAmount").fill("0.01");
  await page.locator("#extDestAddressInput").fill(FRIEND);
}

/** Goes as far as the confirmation; the next Enter pays. */
async function preparePayment(page: Page): Promise<void> {
  // The amount to be received and the payout address are checked before the payment is approved.
  // The password is typed but not submitted, so that a test can still change how the server
  // behaves.
  await page.locator("#btnExtSwapPayNow").click();
  await waitForText(page, "#extPayConfirmDialog[open]", "597 qUSD");
  await waitForText(page, "#payoutConfirmAddress", FRIEND);
  await page.click('#extPayConfirmDialog [value="pay"]');
  await page.waitForSelector("#pwdConfirmDialog[open]");
  await page.type("#pwdConfirmInput", PASSWORD);
}

test("a swap whose deposit was sent as the application died is found again, and paid only once", async (context) => {
  const { electrum, exchanges, start } = await prepareSwap(lastFirst(context));
  const { page, crash } = await start();
  await fillForm(page);
  await page.locator("#btnExtSwapCreate:enabled").click();
  await preparePayment(page);
  // The deposit reaches the mempool but the application gets no reply, so at the crash it can't
  // know whether it has paid.
  electrum.behaviour.broadcast = { takes: true, then: "silence" };
  await page.keyboard.press("Enter");
  await until("the server has the payment", () => electrum.mempool().length > 0);
  await crash();
  delete electrum.behaviour.broadcast;
  // This is the exchange's own record, not a copy: changing it later changes what the exchange
  // reports.
  const [order] = exchanges.orders.values();
  const [payment] = electrum.mempool();
  assert.ok(payment!.outputs.some(({ valueSat }) => valueSat === 1_000_000n));

  const { page: later } = await start();
  await waitForText(later, "#extPayStatus", "may have been sent");
  // As long as the deposit may be on its way, the order must offer no button to pay it.
  assert.equal(await later.$("#btnExtSwapPayNow"), null);
  await later.click("#btnExtSwapStartOver");
  await later.waitForSelector("#extFromAmount");
  // The exchange now reports the swap as done, with the deposit that was found in the mempool
  // before the restart.
  Object.assign(order!, { status: "success", depositHash: payment!.txid });
  await later.click("#swapHistoryList button");
  await waitForText(later, "#externalSwapCard", "Swap complete");
  await waitForText(later, "#swapHistoryList", "Complete");
  // The count covers both runs, so it proves that the restart didn't send the deposit a second
  // time.
  assert.equal(electrum.requests.get("blockchain.transaction.broadcast"), 1);
});

test("an exchange that lies or loses its reply leaves nothing to pay, and the form ready for another try", async (context) => {
  const { electrum, exchanges, start } = await prepareSwap(lastFirst(context));
  const { behaviour, orders } = exchanges;
  const { page } = await start();
  await fillForm(page);

  // One failed attempt: the error must be shown, the history must stay empty, and the deposit
  // address from the false answers must appear nowhere in the page. It ends with the form filled
  // in, ready for the next call.
  async function tryInVain(sentence: string): Promise<void> {
    await page.locator("#btnExtSwapCreate:enabled").click();
    await waitForText(page, "#extQuoteError", sentence);
    const text = await page.$eval("body", (body) => body.textContent);
    assert.ok(text.includes("No swaps yet") && !text.includes(DEPOSIT));
  }
  const order = { id: "x1", depositAddress: DEPOSIT, amount: 0.01, payoutAddress: FRIEND };
  // The answer is right except for one field, so each refusal can be traced to a single lie.
  behaviour.answers[CREATE] = { status: 200, json: { ...order, amount: 0.0102 } };
  await tryInVain("asks for 0.0102 BTC, but you entered 0.01 BTC");
  behaviour.answers[CREATE] = { status: 200, json: { ...order, payoutAddress: STRANGER } };
  await tryInVain(`pays out to ${STRANGER}`);
  delete behaviour.answers[CREATE];
  // The exchange now makes a real order, but pays half: 597 × 0.5 = 298.5 qUSD.
  behaviour.paysShare = 0.5;
  await tryInVain("pays out 298.5 qUSD, but its quote was 597 qUSD");
  delete behaviour.paysShare;
  // The order is created at the exchange, but the application doesn't learn of it.
  behaviour.losesReplies = true;
  await tryInVain("Couldn't reach the swap service");
  // The two canned answers created no order. The halved payout and the lost reply did, which makes
  // two.
  assert.equal(orders.size, 2);
  behaviour.losesReplies = false;

  await page.locator("#btnExtSwapCreate:enabled").click();
  await preparePayment(page);
  await page.keyboard.press("Enter");
  await waitForText(page, "#externalSwapCard", "Deposit sent");
  await waitForText(page, "#swapHistoryList", "0.01 BTC → 597 qUSD");
  // The failed attempts left no trace: only the order that was paid is listed.
  assert.equal((await page.$$("#swapHistoryList > li")).length, 1);
  const [payment] = electrum.mempool();
  assert.ok(payment!.outputs.some(({ valueSat }) => valueSat === 1_000_000n));
});

test("no new swap takes the place of an order that is opened while the new swap's quote is renewed", async (context) => {
  const { exchanges, start } = await prepareSwap(lastFirst(context));
  const { page } = await start();
  await fillForm(page);
  await page.locator("#btnExtSwapCreate:enabled").click();
  // The first order stays in the history unpaid, while the form is filled in again for a second
  // swap.
  await page.locator("#btnExtSwapStartOver:enabled").click();
  await fillForm(page);
  await page.waitForSelector("#btnExtSwapCreate:enabled");
  // Moves the page's clock 61 seconds ahead, so the quote is too old to use and has to be asked
  // for again. The exchange's clock isn't touched.
  await page.evaluate(() => {
    const { now } = Date;
    Date.now = () => now() + 61_000;
  });
  let answer: (() => void) | undefined;
  // Holds back the answer to the quote request and lets other requests through. It is set only
  // now, when the form already has its quote, so that it catches the renewal.
  exchanges.behaviour.beforeAnswer = (path) =>
    new Promise((resolve) => {
      if (path === "/desktop/swap/quotes") answer = resolve;
      else resolve();
    });
  await page.click("#btnExtSwapCreate");
  await until("the quote is asked for again", () => answer !== undefined);
  // The earlier order is opened while the renewal is still waiting, which is the overlap under
  // test.
  await page.click("#swapHistoryList button");
  await page.waitForSelector("#btnExtSwapPayNow");
  // The late quote arrives while another order is on screen. It must neither replace that order
  // nor create a new one, as the count at the end shows.
  answer!();
  await preparePayment(page);
  await page.keyboard.press("Enter");
  await waitForText(page, "#externalSwapCard", "Deposit sent");
  assert.equal(exchanges.orders.size, 1);
});

test("a paid order that expired is followed until it is carried out, and isn't paid again unasked", async (context) => {
  const { electrum, exchanges, start } = await prepareSwap(lastFirst(context));
  const { page, crash } = await start();
  await fillForm(page);
  await page.locator("#btnExtSwapCreate:enabled").click();
  await preparePayment(page);
  await page.keyboard.press("Enter");
  await waitForText(page, "#externalSwapCard", "Deposit sent");
  await crash();
  // The deposit is confirmed while the application isn't running, and the exchange calls the order
  // expired all the same.
  electrum.mine();
  const [order] = exchanges.orders.values();
  order!.status = "expired";

  const { page: later } = await start();
  await waitForText(later, "#externalSwapCard", "hasn't counted your deposit in time");
  await later.click("#btnExtSwapStartOver");
  await later.waitForSelector("#extFromAmount");
  assert.equal(
    await later.$eval("#extFromAmount", (field) => (field as HTMLInputElement).value),
    "",
  );
  // The same amount and address as before look like a second attempt at the swap that is already
  // paid.
  await fillForm(later);
  await later.locator("#btnExtSwapCreate:enabled").click();
  await waitForText(later, "#swapAgainDialog[open]", order!.id);
  // Enter takes the dialog's default, which has to be the cautious choice: the exchange still has
  // just one order.
  await later.keyboard.press("Enter");
  await later.waitForSelector("#btnExtSwapCreate:enabled");
  assert.equal(exchanges.orders.size, 1);

  // The expired status wasn't final. Opening the order again must show the new one.
  order!.status = "success";
  await later.click("#swapHistoryList button");
  await waitForText(later, "#externalSwapCard", "Swap complete");
  await waitForText(later, "#swapHistoryList", "Complete");
});

test("a deposit that another wallet with the same phrase cancelled is no longer called sent", async (context) => {
  const { electrum, exchanges, start } = await prepareSwap(lastFirst(context));
  const { page } = await start();
  await fillForm(page);
  await page.locator("#btnExtSwapCreate:enabled").click();
  await page.waitForSelector("#btnExtSwapPayNow");
  const [order] = exchanges.orders.values();
  // The cast is needed because "new" isn't one of the statuses in the type. The page has to show
  // an unknown status as it came, and the order must remain payable.
  order!.status = "new" as SwapStatus;
  await waitForText(page, "#extStatusLine", "Exolix reports: new");
  await preparePayment(page);
  await page.keyboard.press("Enter");
  await waitForText(page, "#externalSwapCard", "Deposit sent");
  const [payment] = electrum.mempool();
  // Spends the deposit's own inputs in another transaction. Once that one is in a block, the
  // deposit can no longer be confirmed.
  electrum.spend(payment!.inputs, DEPOSIT);
  electrum.mine();
  await waitForText(page, "#extStatusLine", "Another transaction took this deposit's place.");
  // The deposit is gone, yet the order must not offer to be paid again without further ado.
  assert.equal(await page.$("#btnExtSwapPayNow"), null);
});

test("an order paid from the Send view isn't paid again unasked, nor kept as a contact", async (context) => {
  const { electrum, exchanges, start } = await prepareSwap(lastFirst(context));
  const { page } = await start();
  await fillForm(page);
  await page.locator("#btnExtSwapCreate:enabled").click();
  await page.waitForSelector("#btnExtSwapPayNow");
  const { depositAddress } = [...exchanges.orders.values()][0]!;

  await page.click("#btnOpenSend");
  await pay(page, depositAddress, "0.01");
  // The element exists but is hidden: the first payment to an open order's address is no reason
  // for a warning.
  assert.ok(await page.$("#confirmAddressWarning[hidden]"));
  await page.waitForSelector("#pwdConfirmDialog[open]");
  await page.type("#pwdConfirmInput", PASSWORD);
  await page.keyboard.press("Enter");
  await page.waitForFunction(
    () => document.getElementById("sendStatusTitle")!.textContent === "Transaction sent",
  );
  // The success dialog closes by itself. Until then it would cover the form that is filled in
  // next.
  await page.waitForSelector("#sendStatusDialog:not([open])");
  electrum.mine();
  // 0.05 less 0.01 and the fee leaves a little under 0.04, so the amount begins with 0.03.
  await waitForText(page, "#sidebarBalanceAmount", "0.03");

  await page.locator("#sendAddress").fill(depositAddress);
  await page.locator("#sendAmount").fill("0.01");
  await page.click("#btnSend");
  // The second payment to the same deposit address must be questioned, whether it starts in the
  // Send view or, further below, in the order itself.
  await waitForText(page, "#sendConfirmDialog[open]", "This address was for one swap, which may");
  // An address meant for one swap is of no use as a contact, so saving it isn't offered.
  assert.equal(await page.$("#saveRecipientDialog"), null);
  await page.click("#btnConfirmCancel");
  await page.click("#navSwap");
  await page.locator("#btnExtSwapPayNow").click();
  await waitForText(page, "#extPayConfirmDialog[open]", "This address was for one swap, which may");
  await page.click("#extPayConfirmDialog button[value=cancel]");

  // Only the user knows whether they paid from another wallet.
  await page.locator("#btnExtManualPay").click();
  // After the user has chosen to pay by hand, the button is still there but no longer the primary
  // one.
  await page.locator("#btnExtSwapPayNow:not(.primary):enabled").click();
  await waitForText(page, "#paidElsewhereDialog[open]", "Already paid from another wallet?");
  // Enter keeps the default answer, which doesn't lead to a payment. Only an explicit "yes" in the
  // next round opens the confirmation.
  await page.keyboard.press("Enter");
  await page.locator("#btnExtSwapPayNow:enabled").click();
  await page.locator("#paidElsewhereDialog[open] button[value=yes]").click();
  await page.waitForSelector("#extPayConfirmDialog[open]");
});

test("a payout to a personal wallet can go without a memo, and a deposit that needs one shows no QR code", async (context) => {
  const { exchanges, start } = await prepareSwap(lastFirst(context));
  const { page } = await start();
  await page.locator("#extToCoin").click();
  await page.locator("dialog[open] .pickerRow ::-p-text(XRP Ledger)").click();
  await page.locator("#extFromAmount").fill("0.01");
  await page.locator("#extDestAddressInput").fill(OWN_XRP);
  await page.locator("#btnExtSwapCreate:enabled").click();
  await waitForText(page, "#extDestError", "tick that none is needed");
  // The missing memo has to be noticed before anything is sent to the exchange.
  assert.equal(exchanges.orders.size, 0);
  await page.click("#extDestNoMemo");
  await page.waitForSelector("#extDestExtraIdInput:disabled");

  // Another address may be one at an exchange.
  await page.locator("#extDestAddressInput").fill(`${OWN_XRP}x`);
  await page.locator("#extDestAddressInput").fill(OWN_XRP);
  await page.locator("#btnExtSwapCreate:enabled").click();
  await waitForText(page, "#extDestError", "tick that none is needed");
  await page.click("#extDestNoMemo");
  await page.locator("#btnExtSwapCreate:enabled").click();
  await waitForText(page, "#externalSwapCard", "Send from this wallet");
  // Looks at the last order request as the exchange received it: the memo is sent as an empty
  // string, not left out.
  const { withdrawalAddress, withdrawalExtraId } = exchanges.requests.findLast(
    ({ path }) => path === CREATE,
  )!.body as Record<string, string>;
  assert.deepEqual([withdrawalAddress, withdrawalExtraId], [OWN_XRP, ""]);

  await page.click("#btnExtSwapStartOver");
  // After the flip, XRP is what the user deposits, so now the exchange's address needs a memo.
  await page.locator("#btnExtSwapFlip").click();
  await page.locator("#extFromAmount").fill("1000");
  await page.locator("#btnExtSwapCreate:enabled").click();
  await waitForText(page, "#extDepositQr", "Enter address and memo by hand");
  assert.equal(await page.$("#extDepositQr img"), null);
  // A Map keeps the order of insertion, so the last value is the newest order.
  const order = [...exchanges.orders.values()].at(-1)!;
  await waitForText(page, "#extDepositMemo", order.depositExtraId);
  await page.click("#btnExtCopyDepositMemo");
  await page.waitForSelector("#btnExtCopyDepositMemo.btn-flash-success");
});

test("a new wallet in the place of a deleted one shows no address for the deleted wallet's swap", async (context) => {
  const { electrum, wallet, start } = await prepareSwap(lastFirst(context));
  const { page, crash } = await start();
  // With the direction reversed, the deposit comes from elsewhere and the payout goes to the open
  // wallet, which ties the order to it.
  await page.locator("#btnExtSwapFlip").click();
  await page.locator("#extFromAmount").fill("500");
  await page.locator("#btnExtSwapCreate:enabled").click();
  await page.waitForSelector("#extDepositQr img");
  await waitForText(page, "#btnExtCopyOrderId", "Copy");
  await crash();

  // A restart with the same wallet must still show the QR code. Otherwise its absence at the end
  // would prove nothing about the replaced wallet.
  const { page: same, crash: close } = await start();
  await same.waitForSelector("#extDepositQr img");
  await close();
  // A different wallet now lies at the same path, so the path alone can't tell whose order it is.
  // It gets money because `start` waits for a balance that begins with 0.0.
  const { address } = electrum.createWallet(wallet.file, PASSWORD);
  electrum.fund(address, 1_000_000n);

  const { page: later } = await start();
  const text = "This order pays out to another wallet. Start a new swap.";
  await waitForText(later, "#extPayStatus", text);
  // Finding neither element matters here: a deposit made now would be paid out to the wallet that
  // was replaced.
  assert.equal(await later.$("#extDepositAddress, #extDepositQr"), null);
});
