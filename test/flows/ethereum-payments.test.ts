/*
 * Pays from a funded wallet through the send form and compares the page with the balances on the
 * chain. Both tests start from openWallet, which leaves the page on the send form, and blocks
 * appear when a test mines them. The first authorizes each payment with the password. The second
 * turns that off and removes the first of three payments from the network, which holds back the
 * later ones until the wallet sends it again.
 */
import assert from "node:assert/strict";
import path from "node:path";
import { test, type TestContext } from "node:test";
import { startEthereum } from "../../peers/ethereum/index.js";
import { startEthereumApplication } from "../support/ethereum-application.js";
import { pay, waitUntilSent } from "../support/send-form.js";
import { temporaryFolder } from "../support/temporary-folder.js";
import { until } from "../support/until.js";
import { unlock, waitForText } from "../support/zano-application.js";

const PASSWORD = "correct horse";
const ETHER = 10n ** 18n;
/** An address that belongs to none of the test's wallets. */
const SHOP = `0x${"5a".repeat(20)}`;

/** Opens the application on a wallet with 3 ETH and 100 USDC. */
async function openWallet(t: TestContext, config: object = {}) {
  const folder = temporaryFolder();
  const ethereum = await startEthereum({ endpoints: 2 });
  t.after(() => ethereum.stop());
  const wallet = ethereum.createWallet(path.join(folder, "savings.ethw"), PASSWORD);
  await ethereum.fund(wallet.address, 3n * ETHER);
  // USDC has 6 decimals, so 100 USDC are 100,000,000 units.
  await ethereum.fund(wallet.address, 100n * 10n ** 6n, ethereum.tokens.USDC.address);
  await ethereum.mine();
  const settings = { ...ethereum.settings.ethereum, lastWalletPath: wallet.file };
  // The extra config is spread last and can override. An ethereum key in it would replace the
  // whole section, including the path of the wallet.
  const { page } = await startEthereumApplication(t, {
    ethereum,
    config: { ethereum: settings, ...config },
  });
  await unlock(page, PASSWORD);
  await waitForText(page, "#sidebarAccountCard", "3 ETH");
  await page.click("#btnOpenSend");
  return { page, ethereum, wallet };
}

test("sends ether and a token after the password, and both are confirmed", async (t) => {
  const { page, ethereum } = await openWallet(t);
  const { USDC } = ethereum.tokens;
  // Typing has to wait for the open dialog, or the keys would go to whatever has the focus.
  const authorize = async () => {
    await page.waitForSelector("#pwdConfirmDialog[open]");
    await page.type("#pwdConfirmInput", PASSWORD);
    await page.keyboard.press("Enter");
    await waitUntilSent(page);
  };
  await pay(page, SHOP, "0.25");
  await authorize();
  await page.click("#sendAssetSelect .assetDropdownTrigger");
  await page.locator("#sendAssetSelect .assetOption ::-p-text(USD Coin)").click();
  await pay(page, SHOP, "12.5");
  await authorize();

  await page.click("#navAccount");
  await waitForText(page, "#historyList", "Sent USDC");
  // Both payments go into the first of these blocks, and the second block gives them their second
  // confirmation.
  await ethereum.mine(2);
  assert.equal(await ethereum.balanceOf(SHOP), ETHER / 4n);
  assert.equal(await ethereum.balanceOf(SHOP, USDC.address), 12_500_000n);
  // 100 USDC less the 12.5 sent leaves 87.5, counted at a dollar each.
  await waitForText(page, "#accountView", "≈ $87.50");
  await page.locator("#btnRefresh").click();
  await waitForText(page, "#historyList", "2/12 conf");
});

test("three payments in a row arrive, although the network dropped the first one", async (t) => {
  const { page, ethereum, wallet } = await openWallet(t, { spendConfirm: false });
  for (const amount of ["0.1", "0.2", "0.3"]) {
    await pay(page, SHOP, amount);
    await waitUntilSent(page);
  }
  // The lists are joined endpoint by endpoint, so this is the earliest transaction of the first
  // endpoint that received one.
  const [first] = ethereum.endpoints.flatMap(({ received }) => received);
  // Ethereum runs an account's transactions in nonce order. Without the first, the other two can't
  // be mined, which is why the shop has nothing after the next block.
  await ethereum.drop(first!.hash);
  await ethereum.mine();
  assert.equal(await ethereum.balanceOf(SHOP), 0n);

  await page.click("#navLock");
  await unlock(page, PASSWORD);
  // The count at "pending" includes waiting transactions. It is 3 once the gap is filled and the
  // later two follow on.
  const countSent = () => ethereum.rpc("eth_getTransactionCount", wallet.address, "pending");
  await until("the first payment is sent again", async () => Number(await countSent()) === 3);
  await ethereum.mine();
  assert.equal(await ethereum.balanceOf(SHOP), (6n * ETHER) / 10n);
  await page.locator("#btnRefresh").click();
  await page.waitForFunction(() => {
    const text = document.getElementById("historyList")!.textContent;
    // Splitting gives one piece more than there are matches, so four pieces mean exactly three
    // payments with one confirmation.
    return text.split("1/12 conf").length === 4;
  });
});
