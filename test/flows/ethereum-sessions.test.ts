/*
 * Goes through the welcome view as a new user does, creating a wallet or restoring one from a
 * phrase, and checks which addresses, balances and tokens appear. Funding has to follow what is
 * known when: a new wallet's address must be read from the page first, while the known addresses
 * can be funded before the wallet is restored. The second test also starts its own network, to
 * fund an account before the application runs.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import type { Page } from "puppeteer-core";
import { startEthereum } from "../../peers/ethereum/index.js";
import { startEthereumApplication } from "../support/ethereum-application.js";
import { saveSeed } from "../support/save-seed.js";
import { waitForText } from "../support/zano-application.js";

const PASSWORD = "correct horse";
const ETHER = 10n ** 18n;
/** A published test phrase with its known addresses. */
const KNOWN_PHRASE = `${"abandon ".repeat(11)}about`;
/**
 * In the order of the accounts: the first entry is account 1, the second is account 2.
 */
const KNOWN_ADDRESSES = [
  "0x9858EfFD232B4033E47d90003D41EC34EcaEda94",
  "0x6Fac4D18c912343BF86fa7049364Dd4E424Ab9C0",
];
const LINK = "0x514910771AF9Ca656af840dff83E8264EcF986CA";

/**
 * Views are switched by a "hidden" class, so this waits until the named one is shown, not just
 * present in the page.
 */
const view = (page: Page, name: string) => page.waitForSelector(`#${name}View:not(.hidden)`);

async function fill(page: Page, fields: Record<string, string>): Promise<void> {
  for (const [id, text] of Object.entries(fields)) await page.locator(`#${id}`).fill(text);
}

test("a new Ethereum wallet receives ether and a token, and still has them after a lock", async (t) => {
  const { page, network } = await startEthereumApplication(t);
  await view(page, "welcome");
  await page.click("#btnWelcomeCreate");
  await fill(page, { createName: "savings", createPassword: PASSWORD, createPassword2: PASSWORD });
  // Enter goes to the field that was filled last, which submits the form.
  await page.keyboard.press("Enter");
  await saveSeed(page);
  await view(page, "account");
  // The callback runs inside the page, where eth is a global of the application.
  const { address } = await page.evaluate(() => eth.receiveAddress());

  await network.fund(address, 2n * ETHER);
  await network.fund(address, 75n * 10n ** 6n, network.tokens.USDC.address);
  await network.mine();
  await waitForText(page, "#sidebarAccountCard", "2 ETH");
  await waitForText(page, "#accountView", "≈ $75.00");
  await page.locator("#btnRefresh").click();
  await waitForText(page, "#historyList", "Received USDC");
  await waitForText(page, "#historyList", "Received ETH");

  // Balances and history must come back after unlocking, without a new block or a refresh.
  await page.click("#navLock");
  await page.waitForSelector("#unlockOverlay:not(.hidden)");
  await page.type("#unlockPassword", PASSWORD);
  await page.keyboard.press("Enter");
  await waitForText(page, "#sidebarAccountCard", "2 ETH");
  await waitForText(page, "#historyList", "Received USDC");
});

test("a restored phrase leads to its published addresses, including a used second account", async (t) => {
  const ethereum = await startEthereum();
  t.after(() => ethereum.stop());
  // The first account stays empty, so the wallet has to look beyond it to find the second.
  await ethereum.fund(KNOWN_ADDRESSES[1]!, ETHER);
  await ethereum.mine();
  const { page } = await startEthereumApplication(t, { ethereum });
  await view(page, "welcome");
  await page.click("#btnWelcomeRestore");
  // In capitals, to show that the case of the words doesn't matter.
  await fill(page, {
    restoreSeed: KNOWN_PHRASE.toUpperCase(),
    restorePassword: PASSWORD,
    restorePassword2: PASSWORD,
  });
  await page.click("#btnRestoreConfirm");
  await view(page, "account");
  await page.click("#navAccounts");
  await waitForText(page, "#accountsListEth", "Account 2");
  const { accounts } = await page.evaluate(() => eth.accounts());
  // The comparison is of whole lists, so a third account or another order would fail too.
  assert.deepEqual(
    accounts.map(({ address }) => address),
    KNOWN_ADDRESSES,
  );
});

test("a restored wallet offers the tokens that it holds, although this computer has never listed them", async (t) => {
  const { page, network } = await startEthereumApplication(t);
  const [address] = KNOWN_ADDRESSES as [string];
  // One token is at LINK's own address. The other two are a second contract with the symbol USDC
  // and a token whose symbol reads like a website.
  const tokens = [
    { address: LINK, symbol: "LINK", name: "ChainLink Token", decimals: 18 },
    { address: `0x${"c1".repeat(20)}`, symbol: "USDC", name: "USD Coin", decimals: 6 },
    { address: `0x${"c2".repeat(20)}`, symbol: "claim-eth.io", name: "Claim", decimals: 0 },
  ];
  for (const token of tokens) {
    await network.addToken(token);
    // Each gets 2,000 whole tokens. With 0 decimals that is 2,000 × 1 = 2,000 units, with 6 it is
    // 2,000,000,000.
    await network.fund(address, 2_000n * 10n ** BigInt(token.decimals), token.address);
  }
  await network.mine();
  await view(page, "welcome");
  await page.click("#btnWelcomeRestore");
  await fill(page, {
    restoreSeed: KNOWN_PHRASE,
    restorePassword: PASSWORD,
    restorePassword2: PASSWORD,
  });
  await page.click("#btnRestoreConfirm");
  await view(page, "account");
  // Before a token is added, its transfers are left out of the history.
  await waitForText(page, "#historyList", "No transactions with ETH or the tokens on your list");
  await page.locator("#btnAddTransferredToken").click();
  const offers = await page.waitForSelector("#unlistedTokens .card");
  // The text of the whole card is compared: symbol, shortened address and amount. An offer of
  // either other token would change it.
  assert.equal(await offers!.evaluate((list) => list.textContent), "LINK0x51491077…EcF986CA2,000");

  await page.locator("#unlistedTokens button").click();
  await page.locator("#btnAddTokenConfirm:enabled").click();
  await waitForText(page, "#ethTokensGrid", "2,000");
  await waitForText(page, "#historyList", "Received LINK");
  // The note about hidden transfers goes away although the wallet still holds the two tokens that
  // weren't offered.
  await page.waitForSelector("#hiddenTransfers[hidden]");
});
