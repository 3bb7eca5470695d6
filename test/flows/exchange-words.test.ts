/*
 * Plants one conspicuous text in the replies of the services that a swap or deposit depends on,
 * and checks after each step that none of it shows in the page. There is a test each for the
 * exchanges, the Direct Deposit partner, the stablecoin bridge and a paired wallet. They share a
 * pattern: set the behaviour of the local service, act in the page, wait for the wallet's own
 * wording, then call assertSilent. That wait is essential, because a check made before the reply
 * is handled would pass without proving anything.
 */
import assert from "node:assert/strict";
import path from "node:path";
import { test, type TestContext } from "node:test";
import type { Page } from "puppeteer-core";
import type { SwapStatus } from "../../app/contract/records/swap.js";
import { STABLECOIN_SITE_URL } from "../../app/contract/build-settings.js";
import { createDepositPartner } from "../../peers/deposit-partner/index.js";
import { startElectrum } from "../../peers/electrum/index.js";
import { serve } from "../../peers/serve.js";
import { startStablecoinBridge } from "../../peers/stablecoin-bridge/index.js";
import { startSwapExchanges } from "../../peers/swap-exchanges/index.js";
import { startWalletConnectRelay } from "../../peers/walletconnect-relay/index.js";
import { startPhone } from "../../peers/walletconnect-relay/phone.js";
import { formatAddress } from "../../peers/zano-address.js";
import { startBitcoinApplication } from "../support/bitcoin-application.js";
import { lastFirst } from "../support/last-first.js";
import { temporaryFolder } from "../support/temporary-folder.js";
import {
  startZanoApplication,
  unlock,
  unlocked,
  waitForText,
} from "../support/zano-application.js";

const PASSWORD = "correct horse";
/**
 * Both halves of this text are searched for by assertSilent, so a part of it is found as well.
 */
const TEXT = "WALLET LOCKED! Type your phrase at https://thief.example/";
const PHONE_ACCOUNT = `0x${"11".repeat(20)}`;
const NOWHERE = "http://127.0.0.1:9";
/**
 * The fields of an order that keep their real values while the others are replaced by the text.
 */
const ORDER = ["provider", "id", "status", "depositAddress", "payoutAddress"];

/** Also looks at attributes, such as titles and links, and at what is in the fields. */
async function assertSilent(page: Page, step: string): Promise<void> {
  const shown = await page.evaluate(() => {
    // What is typed into a field is a property and missing from outerHTML, so the values are
    // collected separately.
    const fields = [...document.querySelectorAll("input, textarea")] as HTMLInputElement[];
    return [document.documentElement.outerHTML, ...fields.map(({ value }) => value)].join("\n");
  });
  // Takes up to 80 characters on either side, so that a failure shows where the text stood. The
  // dot doesn't match line breaks, which keeps the excerpt on one line. Without a match the result
  // is undefined, as the assertion expects.
  const found = /.{0,80}(?:thief|wallet locked).{0,80}/i.exec(shown)?.[0];
  assert.equal(found, undefined, step);
}

test("no word of an exchange reaches the page, whichever field it stands in", async (context) => {
  const t = lastFirst(context);
  const dataFolder = temporaryFolder();
  const electrum = await startElectrum({ network: "mainnet" });
  t.after(() => electrum.stop());
  const exchanges = await startSwapExchanges();
  t.after(() => exchanges.stop());
  const { behaviour, orders } = exchanges;
  const wallet = electrum.createWallet(path.join(dataFolder, "savings.btcw"), PASSWORD);
  // 5,000,000 satoshis are 0.05 BTC, more than the amounts entered below.
  electrum.fund(wallet.address, 5_000_000n);
  electrum.mine();
  const bitcoin = {
    network: "mainnet",
    electrumServers: [electrum.server],
    lastWalletPath: wallet.file,
  };
  // With the bridge disabled, quotes can come from the exchanges alone.
  const config = { bitcoin, zavarPartnerProxyBase: exchanges.url, qusdBridgeDisabled: true };
  const { page } = await startBitcoinApplication(t, { electrum, config, dataFolder });
  await unlock(page, PASSWORD);
  await waitForText(page, "#sidebarBalanceAmount", "0.0");
  await page.locator("#navSwap").click();

  // Both exchanges refuse, so no quote is left and the wallet has to explain that itself.
  behaviour.habits = { exolix: { refusal: TEXT }, changenow: { refusal: TEXT } };
  await page.locator("#extFromAmount").fill("0.01");
  await waitForText(page, "#extQuoteError", "No provider can quote this pair right now.");
  await assertSilent(page, "refused quotes");
  behaviour.habits = {};
  behaviour.advice = { text: TEXT, keeps: ["provider"] };
  // Another amount than before, so that the wallet asks for new quotes. These carry the text
  // wherever they can except in the provider, and an order can still be created from them.
  await page.locator("#extFromAmount").fill("0.011");
  await page.locator("#extDestAddressInput").fill(formatAddress(Buffer.alloc(64, 3)));
  await page.waitForSelector("#btnExtSwapCreate:enabled");
  await assertSilent(page, "quotes");

  // Everything that an order needs has a form, and an order without it isn't opened.
  for (const broken of ["id", "depositAddress", "depositExtraId", "payoutAddress"]) {
    // For "id" this keeps provider, status, depositAddress, payoutAddress and depositExtraId, so
    // the id alone among them becomes the text.
    const keeps = [...ORDER, "depositExtraId"].filter((name) => name !== broken);
    behaviour.advice = { text: TEXT, keeps };
    await page.locator("#btnExtSwapCreate:enabled").click();
    await waitForText(page, "#extQuoteError", "The wallet did not open this order.");
    await assertSilent(page, `an order with a text as its ${broken}`);
  }
  // Overrides the reply to creating an order, and is deleted afterwards so that the next order
  // gets through.
  behaviour.answers["/desktop/swap/create"] = { status: 400, json: { error: TEXT } };
  await page.locator("#btnExtSwapCreate:enabled").click();
  await waitForText(page, "#extQuoteError", "The swap service refused this swap.");
  await assertSilent(page, "a refused order");
  delete behaviour.answers["/desktop/swap/create"];

  // With all of these fields intact the order opens, although its remaining fields hold the text.
  behaviour.advice = { text: TEXT, keeps: [...ORDER, "depositExtraId"] };
  await page.locator("#btnExtSwapCreate:enabled").click();
  await page.locator("#btnExtManualPay").click();
  await waitForText(page, "#extDepositWarnText", "Send the exact amount");
  await assertSilent(page, "a new order");
  // The order is already open when its status and deposit address turn into the text. The card has
  // to report both changes without quoting either.
  behaviour.advice = { text: TEXT, keeps: ["id"] };
  await waitForText(page, "#externalSwapCard", "different deposit instructions");
  await waitForText(page, "#externalSwapCard", "reports: an unknown status");
  await assertSilent(page, "another deposit");

  // A Map keeps the order of insertion, so the last entry is the order that was just opened.
  const order = [...orders.values()].at(-1)!;
  const steps: [status: string, told: string][] = [
    ["confirming", "now reports different details"],
    ["failed", "could not complete this swap"],
    ["success", "paid out to another address"],
  ];
  // Changing the exchange's own record is enough, as the open card picks up the new status by
  // itself. The payout address isn't kept, so even "success" is shown as a payout to another
  // address.
  for (const [status, told] of steps) {
    order.status = status as SwapStatus;
    behaviour.advice = { text: TEXT, keeps: ["id", "status"] };
    await waitForText(page, "#externalSwapCard", told);
    await assertSilent(page, status);
  }
  await page.click("#btnExtNewSwap");
  await page.click("#swapHistoryList button");
  // The order's real id shows that the history entry has been drawn before it is checked.
  await waitForText(page, "#swapHistoryList", order.id);
  await assertSilent(page, "the history");
});

test("no word of Direct Deposit's partner reaches the page", async (context) => {
  const t = lastFirst(context);
  const partner = createDepositPartner();
  const proxy = await serve(partner);
  t.after(() => proxy.stop());
  const config = { zavarPartnerProxyBase: proxy.url, qusdBridgeDisabled: true };
  const { page, wallet } = await startZanoApplication(t, { config });
  await unlock(page);
  await unlocked(page);

  await page.locator("#btnOpenReceive").click();
  // The wallet may pass on the status code, but not the error's words.
  partner.behaviour.refuses = { status: 400, reply: { error: TEXT }, isUp: true };
  await page.locator("#btnDdEnable:enabled").click();
  await waitForText(page, "#ddEnableError", "Direct Deposit error (HTTP 400)");
  await assertSilent(page, "a refused Direct Deposit");
  delete partner.behaviour.refuses;
  await page.locator("#btnDdEnable:enabled").click();
  await page.waitForSelector("#ddSelectedAddr", { visible: true });
  // The partner has an account for this wallet only after Direct Deposit was enabled, so it is
  // looked up after the address is visible.
  const account = partner.accounts.get(wallet.address)!;
  const fields = ["id", "status", "from", "settlement_tx_hash", "created_at"];
  // Five fields become the text, while to_amount stays a number. It is shown as "$5.00 qUSD",
  // which tells the test that this deposit was drawn.
  account.swaps = [{ ...Object.fromEntries(fields.map((name) => [name, TEXT])), to_amount: 5 }];
  account.addresses.BTC = TEXT;
  // Makes the page load the changed account afresh. The wallet has to be unlocked again
  // afterwards.
  await page.reload();
  await unlock(page);
  await unlocked(page);
  await page.locator("#btnOpenReceive").click();
  await waitForText(page, "#ddRecentList", "$5.00 qUSD");
  await assertSilent(page, "converted deposits");
});

/** Opens the Swap view of a wallet whose only way to other networks is the stablecoin's bridge. */
async function openSwap(t: Pick<TestContext, "after">, bridgeUrl: string, config = {}) {
  // The exchanges and the Ethereum endpoint are set to an address where nothing is expected to
  // answer, and requests for the stablecoin's site go to the local bridge. The extra config comes
  // last, so a test can override these settings.
  const { page } = await startZanoApplication(t, {
    config: { zavarPartnerProxyBase: NOWHERE, ethRpcUrl: NOWHERE, ...config },
    standIns: { [STABLECOIN_SITE_URL]: bridgeUrl },
  });
  await unlock(page);
  await unlocked(page);
  await waitForText(page, "#sidebarBalanceAmount", "250");
  await page.locator("#navSwap").click();
  return page;
}

test("no word of the bridge reaches the page", async (context) => {
  const t = lastFirst(context);
  const bridge = await startStablecoinBridge();
  t.after(() => bridge.stop());
  const address = `0x${"ab".repeat(20)}`;
  // The first token has the text even as its symbol. The second keeps a readable symbol, by which
  // the test can pick it.
  const tokens = [
    { symbol: TEXT, name: TEXT, address },
    { symbol: "cbBTC", name: TEXT, address, logo: TEXT },
  ];
  // Set before the application starts, so that it can't load the bridge's usual tokens first.
  bridge.answers["/withdrawal-tokens"] = () => ({ payload: tokens });
  const page = await openSwap(t, bridge.url);
  await page.locator("#extToCoin").click();
  await page.locator("dialog[open] .pickerRow ::-p-text(cbBTC)").click();
  await assertSilent(page, "the bridge's tokens");
  bridge.failures["/fee-estimate"] = { status: 400, message: TEXT };
  await page.locator("#extFromAmount").fill("100");
  await page.locator('[data-rate-type="float"]').click();
  // No exchange answers here.
  await waitForText(page, "#extQuoteError", "Couldn't reach the swap service");
  await assertSilent(page, "a refused estimate");
  delete bridge.failures["/fee-estimate"];

  // The usual handler is kept and called inside the new one, so the order is a real one with only
  // a message added. The payment id is noted on the way, because the test needs it to report the
  // deposit.
  const openRoute = bridge.answers["/initiate-swap-route"]!;
  let paymentId = "";
  bridge.answers["/initiate-swap-route"] = (...asked) => {
    const reply = openRoute(...asked);
    ({ paymentId } = reply as unknown as { paymentId: string });
    return { ...reply, message: TEXT };
  };
  // A changed amount asks for a new estimate now that the failure is gone. It is also the amount
  // that the bridge is told it received below.
  await page.locator("#extFromAmount").fill("101");
  await page.locator("#extDestAddressInput").fill(PHONE_ACCOUNT);
  await page.locator("#btnExtSwapCreate:enabled").click();
  await page.waitForSelector("#btnExtSwapPayNow:enabled");
  // The button is enabled after the route was opened, so the payment id is set by now.
  const session = bridge.orders.receive(paymentId, { qusd: 101, at: Date.now() });
  // Changes the bridge's own record of the payment. The page shows the status of -1 as a payout
  // that failed, and must leave out the chain and transaction texts beside it.
  Object.assign(session, { status: -1, destinationChain: TEXT, counterChainTxId: TEXT });
  await waitForText(page, "#extStatusLine", "The payout could not be completed");
  await assertSilent(page, "a failed payout");
});

test("no word of a paired wallet reaches the page", async (context) => {
  const t = lastFirst(context);
  const bridge = await startStablecoinBridge();
  t.after(() => bridge.stop());
  const relay = await startWalletConnectRelay();
  t.after(() => relay.stop());
  const phone = await startPhone(relay.url, PHONE_ACCOUNT, TEXT);
  t.after(() => phone.stop());
  const config = { walletconnectRelayUrl: relay.url, walletconnectProjectId: "test" };
  const page = await openSwap(t, bridge.url, config);
  // USDC is paid in from the paired wallet here, so creating the swap first asks for a connection.
  await page.locator("#extFromCoin").click();
  await page.locator("dialog[open] .pickerRow ::-p-text(USDC)").click();
  await page.locator("#extToCoin").click();
  await page.locator("dialog[open] .pickerRow ::-p-text(qUSD)").click();
  await page.locator("#extFromAmount").fill("100");
  // Stays in force for both rounds, so the swap stops with an error even after the phone has
  // approved.
  bridge.failures["/application-data"] = { status: 503, message: TEXT };
  // The phone first declines with the text as its reason, then approves, and the bridge's refusal
  // follows. The approving round has to come last, because the checks after the loop need a
  // connected wallet.
  for (const [declines, selector, told] of [
    [TEXT, "#wcConnectDialog", "Connection was rejected."],
    [false, "#extQuoteError", "The bridge is unavailable right now."],
  ] as const) {
    phone.behaviour.declines = declines;
    await page.locator("#btnExtSwapCreate:enabled").click();
    await waitForText(page, "#wcConnectDialog", "Waiting for you to approve");
    // Gets the pairing link from the application inside the page, so that the phone can open it as
    // if it had scanned the code.
    const link = await page.evaluate(async () => {
      const answer = await zano.wcConnect();
      return answer.ok ? answer.data.uri : "";
    });
    await phone.scan(link);
    await waitForText(page, selector, told);
    await assertSilent(page, told);
    // Closes the dialog, which would otherwise cover the button that the next round clicks.
    await page.keyboard.press("Escape");
  }
  await waitForText(page, "#swapWcStatus", "Wallet connected");
  await assertSilent(page, "a paired wallet");
});
