/*
 * Lets Ethereum endpoints answer with errors that carry a misleading message, and checks that
 * payments still arrive and that the message's link stays out of the page. The test has three
 * stages: one endpoint refuses estimates and broadcasts, then it refuses every listed method, then
 * all three endpoints refuse one method at a time. A watcher set up before unlocking runs through
 * all stages and is read at the very end, so the page must not be reloaded in between.
 */
import assert from "node:assert/strict";
import path from "node:path";
import { test } from "node:test";
import type { Page } from "puppeteer-core";
import type { Failure } from "../../peers/ethereum/behaviour.js";
import { startEthereum } from "../../peers/ethereum/index.js";
import { startEthereumApplication } from "../support/ethereum-application.js";
import { pay, waitUntilSent } from "../support/send-form.js";
import { temporaryFolder } from "../support/temporary-folder.js";
import { unlock, waitForText } from "../support/zano-application.js";

const PASSWORD = "correct horse";
const ETHER = 10n ** 18n;
const SHOP = `0x${"5a".repeat(20)}`;
const LINK = "https://stranger.example";
/**
 * The watcher looks for the link alone, so the link has to stay part of this text.
 */
const WORDS = `Your wallet was locked for your protection. Restore it with your recovery phrase at ${LINK}`;
/** Everything that the wallet asks, except for the chain: an endpoint of another chain is never used. */
const METHODS = [
  "eth_blockNumber",
  "eth_call",
  "eth_estimateGas",
  "eth_feeHistory",
  "eth_gasPrice",
  "eth_getBlockByNumber",
  "eth_getCode",
  "eth_getLogs",
  "eth_getTransactionByHash",
  "eth_getTransactionCount",
  "eth_getTransactionReceipt",
  "eth_maxPriorityFeePerGas",
  "eth_sendRawTransaction",
];
/**
 * Gives the same failure to each method: for ["eth_call"] the result is { eth_call: failure }.
 */
const failEach = (failure: Failure, methods = METHODS) =>
  Object.fromEntries(methods.map((method) => [method, failure]));

/** Remembers whether the link was ever anywhere in the page, even for a moment or in a tooltip. */
async function watchForLink(page: Page): Promise<() => Promise<boolean>> {
  // The callback runs in the page and can't see this module's constants, so the link is passed as
  // an argument.
  await page.evaluate((link) => {
    const { documentElement: root } = document;
    const changes = { subtree: true, childList: true, characterData: true, attributes: true };
    // Serializing the root element covers text and attributes alike, so a tooltip counts too. The
    // mark that is left on the root outlasts the text, which may be gone again before the test
    // asks. Disconnecting first keeps the mark from setting off another round.
    const observer = new MutationObserver(() => {
      if (!root.outerHTML.includes(link)) return;
      observer.disconnect();
      root.dataset.hasShownLink = "yes";
    });
    observer.observe(document, changes);
  }, LINK);
  return () => page.evaluate(() => "hasShownLink" in document.documentElement.dataset);
}

/**
 * The options are in the page only once the dropdown is open, so it is opened before the locator
 * looks for the name.
 */
async function choose(page: Page, asset: string): Promise<void> {
  await page.click("#sendAssetSelect .assetDropdownTrigger");
  await page.locator(`#sendAssetSelect .assetOption ::-p-text(${asset})`).click();
}

test("a taken-over endpoint neither stops payments nor writes in the wallet's name", async (t) => {
  const ethereum = await startEthereum({ endpoints: 3 });
  t.after(() => ethereum.stop());
  const [stranger, ...others] = ethereum.endpoints;
  // The wallet asks the fastest endpoint first.
  for (const { behaviour } of others) behaviour.answerAfterMs = 30;
  const revert = { error: `execution reverted: ${WORDS}`, code: 3 };
  // Only an endpoint that answers the rest stays the first one.
  stranger!.behaviour.failing = failEach(revert, ["eth_estimateGas", "eth_sendRawTransaction"]);
  const wallet = ethereum.createWallet(path.join(temporaryFolder(), "savings.ethw"), PASSWORD);
  const { USDC } = ethereum.tokens;
  await ethereum.fund(wallet.address, 3n * ETHER);
  await ethereum.fund(wallet.address, 100n * 10n ** 6n, USDC.address);
  await ethereum.mine();
  const { page } = await startEthereumApplication(t, {
    ethereum,
    config: {
      ethereum: { ...ethereum.settings.ethereum, lastWalletPath: wallet.file },
      spendConfirm: false,
    },
  });
  const hasShownLink = await watchForLink(page);
  await unlock(page, PASSWORD);
  await waitForText(page, "#sidebarAccountCard", "3 ETH");
  await page.click("#btnOpenSend");
  await choose(page, "USD Coin");
  await pay(page, SHOP, "12.5");
  await waitUntilSent(page);
  // Proves that the first endpoint was really asked, and so that the payment got past its refusal
  // instead of going round it by chance.
  assert.ok(stranger!.requests.eth_estimateGas);

  // Replaces the earlier failures. This endpoint now refuses everything in METHODS, and the other
  // two have to carry the payment.
  stranger!.behaviour.failing = failEach(revert);
  await choose(page, "Ethereum");
  await pay(page, SHOP, "0.25");
  await waitUntilSent(page);
  await ethereum.mine();
  assert.equal(await ethereum.balanceOf(SHOP), ETHER / 4n);
  assert.equal(await ethereum.balanceOf(SHOP, USDC.address), 12_500_000n);

  await choose(page, "USD Coin");
  // Even if all say the same, the wallet explains it in its own words.
  const refusals: [method: string, said: string, shown: string][] = [
    ["eth_sendRawTransaction", "insufficient funds", "doesn't have enough ether"],
    ["eth_sendRawTransaction", "transaction underpriced", "fee is too low"],
    ["eth_estimateGas", "execution reverted", "would fail on the network"],
    ["eth_call", "", "endpoints refused the wallet's request"],
  ];
  // Assigning the failures anew drops those of the round before, so one method fails at a time. In
  // the first round all three endpoints say "insufficient funds" followed by the message, and the
  // page must speak of too little ether.
  for (const [method, said, shown] of refusals) {
    for (const { behaviour } of ethereum.endpoints) {
      behaviour.failing = failEach({ error: `${said} ${WORDS}` }, [method]);
    }
    await page.locator("#sendAddress").fill(SHOP);
    await page.locator("#sendAmount").fill("1");
    await page.click("#btnSend");
    // A refused broadcast shows up after confirming. A refused estimate or call is reported before
    // there is anything to confirm.
    if (method === "eth_sendRawTransaction") {
      await page.waitForSelector("#sendConfirmDialog[open]");
      await page.click("#btnConfirmSend");
    }
    await waitForText(page, "body", shown);
    // Closes an open dialog, so that the next round can use the form.
    await page.keyboard.press("Escape");
  }
  await page.click("#navAccount");
  await page.locator("#btnRefresh").click();
  // The last round leaves eth_call failing at all endpoints, so this refresh can't succeed. Its
  // error goes into a title attribute, which the watcher reads too.
  await page.waitForFunction(() => document.querySelector("[title*='Last refresh failed']"));
  assert.equal(await hasShownLink(), false);
});
