import assert from "node:assert/strict";
import path from "node:path";
import { test } from "node:test";
import type { Page } from "puppeteer-core";
import type { SwapStatus } from "../../app/contract/records/swap.js";
import { startElectrum } from "../../peers/electrum/index.js";
import { startSwapExchanges } from "../../peers/swap-exchanges/index.js";
import { formatAddress } from "../../peers/zano-address.js";
import { startBitcoinApplication } from "../support/bitcoin-application.js";
import { lastFirst } from "../support/last-first.js";
import { temporaryFolder } from "../support/temporary-folder.js";
import { unlock, waitForText } from "../support/zano-application.js";

const PASSWORD = "correct horse";
const TEXT = "WALLET LOCKED! Type your phrase at https://thief.example/";
const ORDER = ["provider", "id", "status", "depositAddress", "payoutAddress"];

/** Also looks at attributes, such as titles and links, and at what is in the fields. */
async function assertSilent(page: Page, step: string): Promise<void> {
  const shown = await page.evaluate(() => {
    const fields = [...document.querySelectorAll("input, textarea")] as HTMLInputElement[];
    return [document.documentElement.outerHTML, ...fields.map(({ value }) => value)].join("\n");
  });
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
  electrum.fund(wallet.address, 5_000_000n);
  electrum.mine();
  const bitcoin = {
    network: "mainnet",
    electrumServers: [electrum.server],
    lastWalletPath: wallet.file,
  };
  const config = { bitcoin, zavarPartnerProxyBase: exchanges.url, qusdBridgeDisabled: true };
  const { page } = await startBitcoinApplication(t, { electrum, config, dataFolder });
  await unlock(page, PASSWORD);
  await waitForText(page, "#sidebarBalanceAmount", "0.0");
  await page.locator("#navSwap").click();

  behaviour.habits = { exolix: { refusal: TEXT }, changenow: { refusal: TEXT } };
  await page.locator("#extFromAmount").fill("0.01");
  await waitForText(page, "#extQuoteError", "No provider can quote this pair right now.");
  await assertSilent(page, "refused quotes");
  behaviour.habits = {};
  behaviour.advice = { text: TEXT, keeps: ["provider"] };
  await page.locator("#extFromAmount").fill("0.011");
  await page.locator("#extDestAddressInput").fill(formatAddress(Buffer.alloc(64, 3)));
  await page.waitForSelector("#btnExtSwapCreate:enabled");
  await assertSilent(page, "quotes");

  // Everything that an order needs has a form, and an order without it isn't opened.
  for (const broken of ["id", "depositAddress", "depositExtraId", "payoutAddress"]) {
    const keeps = [...ORDER, "depositExtraId"].filter((name) => name !== broken);
    behaviour.advice = { text: TEXT, keeps };
    await page.locator("#btnExtSwapCreate:enabled").click();
    await waitForText(page, "#extQuoteError", "The wallet did not open this order.");
    await assertSilent(page, `an order with a text as its ${broken}`);
  }
  behaviour.answers["/desktop/swap/create"] = { status: 400, json: { error: TEXT } };
  await page.locator("#btnExtSwapCreate:enabled").click();
  await waitForText(page, "#extQuoteError", "The swap service refused this swap.");
  await assertSilent(page, "a refused order");
  delete behaviour.answers["/desktop/swap/create"];

  behaviour.advice = { text: TEXT, keeps: [...ORDER, "depositExtraId"] };
  await page.locator("#btnExtSwapCreate:enabled").click();
  await page.locator("#btnExtManualPay").click();
  await waitForText(page, "#extDepositWarnText", "Send the exact amount");
  await assertSilent(page, "a new order");
  behaviour.advice = { text: TEXT, keeps: ["id"] };
  await waitForText(page, "#externalSwapCard", "different deposit instructions");
  await waitForText(page, "#externalSwapCard", "reports: an unknown status");
  await assertSilent(page, "another deposit");

  const order = [...orders.values()].at(-1)!;
  const steps: [status: string, told: string][] = [
    ["confirming", "now reports different details"],
    ["failed", "could not complete this swap"],
    ["success", "paid out to another address"],
  ];
  for (const [status, told] of steps) {
    order.status = status as SwapStatus;
    behaviour.advice = { text: TEXT, keeps: ["id", "status"] };
    await waitForText(page, "#externalSwapCard", told);
    await assertSilent(page, status);
  }
  await page.click("#btnExtNewSwap");
  await page.click("#swapHistoryList button");
  await waitForText(page, "#swapHistoryList", order.id);
  await assertSilent(page, "the history");
});
