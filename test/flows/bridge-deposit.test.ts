/*
 * Drives swaps of USDC on Ethereum for qUSD through a real page, against a local network and a
 * local bridge. One helper starts the servers and a funded wallet, the next takes a deposit as far
 * as its unmined approval, and a third goes on until the application is killed during the
 * broadcast. Blocks come when a test mines them, so each test decides what has happened on chain
 * before the application starts again. The chain, the bridge and the data folder outlive a crash,
 * which lets the next start find what was saved.
 */
import assert from "node:assert/strict";
import path from "node:path";
import { test, type TestContext } from "node:test";
import type { Page } from "puppeteer-core";
import { STABLECOIN_SITE_URL } from "../../app/contract/build-settings.js";
import { addBridge } from "../../peers/ethereum/bridge.js";
import { startEthereum } from "../../peers/ethereum/index.js";
import { startStablecoinBridge } from "../../peers/stablecoin-bridge/index.js";
import { formatAddress } from "../../peers/zano-address.js";
import { startEthereumApplication } from "../support/ethereum-application.js";
import { lastFirst } from "../support/last-first.js";
import { temporaryFolder } from "../support/temporary-folder.js";
import { until } from "../support/until.js";
import { clickWallet } from "../support/wallet-chooser.js";
import {
  startZanoApplication,
  unlock,
  unlocked,
  waitForText,
} from "../support/zano-application.js";

const PASSWORD = "correct horse";
const FRIEND = formatAddress(Buffer.alloc(64, 3));

/** The bridge on an Ethereum network, with a wallet that has 1 ETH and 500 USDC. */
async function startBridge(after: (end: () => unknown) => void, dataFolder: string) {
  // Just the first endpoint becomes ethRpcUrl below, but the tests that disturb the network change
  // the behaviour of both.
  const ethereum = await startEthereum({ endpoints: 2 });
  // Registered right after the start, so that the network is stopped even if a later step of this
  // function throws.
  after(() => ethereum.stop());
  const bridge = await startStablecoinBridge();
  after(() => bridge.stop());
  const wallet = ethereum.createWallet(path.join(dataFolder, "savings.ethw"), PASSWORD);
  await ethereum.fund(wallet.address, 10n ** 18n);
  // USDC has six decimals, so this is 500 USDC. A deposit of 200 leaves 300, enough for a second
  // one by mistake, which is why the tests count the deposits.
  await ethereum.fund(wallet.address, 500_000_000n, ethereum.tokens.USDC.address);
  const contracts = await addBridge(ethereum);
  // The contracts must exist before this answer can name them.
  bridge.answers["/application-data"] = () => ({ payload: contracts.applicationData });
  const [endpoint] = ethereum.endpoints as [(typeof ethereum.endpoints)[0]];
  const config = {
    zavarPartnerProxyBase: ethereum.services.url,
    ethRpcUrl: endpoint.url,
    ethereum: { ...ethereum.settings.ethereum, lastWalletPath: wallet.file },
  };
  // The application is built with the site's fixed address, so requests for it have to be mapped
  // to the local bridge.
  const standIns = { [STABLECOIN_SITE_URL]: bridge.url };
  return { ethereum, wallet, bridge, contracts, options: { config, standIns } };
}

/**
 * The navigation is clicked only once the wallet is open. The password is left out for the Zano
 * page, whose wallet isn't made here.
 */
async function openSwap(page: Page, password?: string): Promise<void> {
  await unlock(page, password);
  await unlocked(page);
  await page.locator("#navSwap").click();
}

/**
 * The amount of 200 is what the expected payouts and the deposit of 200,000,000 units are based
 * on.
 */
async function enterDollars(page: Page): Promise<void> {
  await page.locator("#extFromCoin").click();
  await page.locator("dialog[open] .pickerRow ::-p-text(USDC)").click();
  await page.locator("#extFromAmount").fill("200");
}

const chooseBridge = (page: Page) => page.locator("#extQuoteList ::-p-text(DazodadOrozur)").click();

/**
 * Goes from the filled form to the entered password, checking the recipient and the payout shown
 * on the way. It returns right after Enter without waiting for a result, so callers wait for the
 * text they expect, be it progress or a refusal.
 */
async function confirm(page: Page, payout: string): Promise<void> {
  await page.locator("#btnExtSwapCreate:enabled").click();
  await waitForText(page, "#feeConfirmDialog[open] #payoutConfirmAddress", FRIEND);
  await waitForText(page, "#payoutConfirmAmount", payout);
  await page.locator('#feeConfirmDialog [value="pay"]').click();
  await page.locator("#pwdConfirmInput").fill(PASSWORD);
  await page.keyboard.press("Enter");
}

/** Creates one wallet on the page's own network and one on another. */
function makeOtherWallets(page: Page): Promise<string[]> {
  // The function runs inside the page and can't see this module's constants, so the password is
  // passed as an argument.
  return page.evaluate(async (password) => {
    // The page starts with its own network, and the other one has to be loaded before its wallet
    // can be generated.
    await zano.loadNetwork("bitcoin");
    const wallet = { name: "other", passphrase: "", password };
    const made = [await eth.generateWallet(wallet), await bitcoin.generateWallet(wallet)];
    return made.map(({ walletFile }) => walletFile);
  }, PASSWORD);
}

/** Starts a deposit of 200 USDC, whose approval then waits for a block. */
async function startDeposit(t: TestContext) {
  const ends: (() => unknown)[] = [];
  // In reverse order, since both applications work in the same folder.
  t.after(async () => {
    for (const end of ends.reverse()) await end();
  });
  // Both applications and servers register here. With the network, the bridge and then an
  // application started, the application ends first and the network last.
  const after = (end: () => unknown) => void ends.push(end);
  const dataFolder = temporaryFolder();
  const standIns = await startBridge(after, dataFolder);
  const { ethereum, bridge, options } = standIns;
  // Can be called again after a crash: the network and folder are the same, so the new application
  // continues from what the last one saved.
  async function start() {
    const setting = { ...options, ethereum, dataFolder };
    const application = await startEthereumApplication({ after }, setting);
    await openSwap(application.page, PASSWORD);
    return application;
  }

  const { sell } = bridge.market;
  // The raised rate makes the offer 200 × 1.1 = 220 qUSD.
  bridge.market.sell = 1.1;
  const { page, crash } = await start();
  // Made before the deposit, because switching wallets is refused once it is under way.
  const otherWallets = await makeOtherWallets(page);
  await enterDollars(page);
  await page.locator("#extDestAddressInput").fill(FRIEND);
  // The bridge is chosen only after the switch to the floating rate that this hint asks for.
  await waitForText(page, "#extRateHint", "Switch to Float");
  await page.locator('[data-rate-type="float"]').click();
  await chooseBridge(page);
  // Restored between choosing and confirming, so the dialog still promises 220 qUSD while the
  // bridge pays 199.6. The first confirmation must be refused, and the second accepts the new
  // amount.
  bridge.market.sell = sell;
  await confirm(page, "220 qUSD");
  await waitForText(page, "#extQuoteError", "now pays out 199.6 qUSD, not 220 qUSD");
  await confirm(page, "199.6 qUSD");
  await waitForText(page, "#externalSwapCard", "Approval sent");
  return { ...standIns, page, crash, start, otherWallets };
}

/** Kills the application while it sends the deposit, which then waits for a block. */
async function dieWhileDepositing(t: TestContext) {
  // The page and its crash function are held back, since they are of no use to callers once the
  // application is dead.
  const { page, crash, otherWallets, ...rest } = await startDeposit(t);
  const { ethereum, wallet } = rest;
  const { endpoints } = ethereum;
  // The network takes the transaction but the reply never comes, so the application can't learn
  // that it was sent. Both endpoints must hang, or the other could answer. This precedes mining,
  // because the mined approval lets the deposit begin.
  for (const { behaviour } of endpoints) behaviour.broadcast = { takes: true, then: "hangs" };
  await ethereum.mine();
  await waitForText(page, "#externalSwapCard", "Signing the bridge deposit");
  // The history shows only what has been saved.
  await waitForText(page, "#swapHistoryList", "200 USDC → 199.6 qUSD");
  // The pending count includes transactions that aren't in a block yet: the approval makes it 1,
  // the deposit 2.
  const countSent = () => ethereum.rpc("eth_getTransactionCount", wallet.address, "pending");
  await until("the deposit is sent", async () => Number(await countSent()) === 2);
  // One wallet is on the same network and one on another, and neither may be opened now. Escape
  // closes the dialog so that the next click gets through.
  for (const walletFile of otherWallets) {
    await clickWallet(page, walletFile);
    await waitForText(page, "#workUnderWayDialog", "still in progress");
    await page.keyboard.press("Escape");
  }
  await crash();
  // Only after the crash, so that the dying application gets no late answer and the next one finds
  // working endpoints.
  for (const { behaviour } of endpoints) delete behaviour.broadcast;
  return rest;
}

test("a deposit that wasn't signed when the application died can be made again", async (t) => {
  const { ethereum, contracts, crash, start } = await startDeposit(t);
  // Confirming follows without filling in anything, so starting over must also bring back the
  // recipient, which the dialog check relies on.
  const startOver = async ({ page }: Awaited<ReturnType<typeof start>>) => {
    await waitForText(page, "#externalSwapCard", "closed before this deposit was signed");
    await page.locator("#btnExtSwapStartOver:enabled").click();
    await page.waitForSelector("#extFromAmount");
    const amount = await page.$eval("#extFromAmount", (field) => (field as HTMLInputElement).value);
    assert.equal(amount, "200");
  };
  await crash();
  // The approval gets its block while no application is running.
  await ethereum.mine();
  const second = await start();
  await startOver(second);

  // The wallet is still preparing the deposit, which the history shows already.
  for (const { behaviour } of ethereum.endpoints) behaviour.failing = { eth_estimateGas: "hangs" };
  // The approval is already on chain, so this attempt reaches the deposit without another block.
  await confirm(second.page, "199.6 qUSD");
  await waitForText(second.page, "#externalSwapCard", "Signing the bridge deposit");
  await waitForText(second.page, "#swapHistoryList", "200 USDC → 199.6 qUSD");
  await second.crash();
  for (const { behaviour } of ethereum.endpoints) delete behaviour.failing;
  const third = await start();
  await startOver(third);

  await confirm(third.page, "199.6 qUSD");
  await waitForText(third.page, "#externalSwapCard", "Deposit sent");
  await ethereum.mine();
  // Three attempts were confirmed, but only the last was sent.
  assert.equal((await contracts.deposits()).length, 1);
});

test("a deposit that was sent as the application died leads to its payout, and is made only once", async (t) => {
  const { ethereum, bridge, contracts, start } = await dieWhileDepositing(t);
  await ethereum.mine();
  const [deposit] = await contracts.deposits();
  const { uuid, zanoAddress } = deposit!.payload as Record<"uuid" | "zanoAddress", string>;
  assert.deepEqual([deposit!.amountIn, zanoAddress], [200_000_000n, FRIEND]);
  // The bridge finds an order by the uuid in the deposit's payload, so it can be settled only
  // after the deposit was read from the chain.
  bridge.orders.settlements.set(uuid, { status: 1 });
  const { page } = await start();
  await waitForText(page, "#externalSwapCard", "Confirming on chain");
  // Leaves the running swap for an empty card. The history entry then has to lead back to it.
  await page.locator("#btnExtSwapStartOver:enabled").click();
  await page.waitForSelector("#extFromAmount");
  bridge.orders.settlements.set(uuid, { status: 3, amount: 199.6 });
  await page.locator("#swapHistoryList button").click();
  await waitForText(page, "#externalSwapCard", "Swap complete");
  // A second deposit sent by mistake would enter this block and be counted.
  await ethereum.mine();
  assert.equal((await contracts.deposits()).length, 1);
});

test("a deposit that reaches its block too late, after the application died, is reported as failed", async (t) => {
  const { ethereum, contracts, start } = await dieWhileDepositing(t);
  // The clock moves on by 1200 seconds before the waiting deposit is mined, so its block comes too
  // late and the contract records nothing.
  await ethereum.rpc("evm_increaseTime", 1200);
  await ethereum.mine();
  assert.deepEqual(await contracts.deposits(), []);
  const { page } = await start();
  await waitForText(page, "#externalSwapCard", "Nothing was deposited");
});

test("the Zano page passes a deposit on to the Ethereum wallet", async (t) => {
  const { options } = await startBridge((end) => t.after(end), temporaryFolder());
  const { page, wallet } = await startZanoApplication(t, options);
  await openSwap(page);
  await enterDollars(page);
  await chooseBridge(page);
  // Waiting begins before the click, as the navigation could otherwise be over before anyone
  // listens.
  const loaded = page.waitForNavigation();
  await page.locator("#btnSwapPayFromEth").click();
  await loaded;
  await unlock(page, PASSWORD);
  await page.waitForSelector("#btnExtSwapCreate:enabled");
  const filled = await page.$eval("#externalSwapCard", (card) => [
    ...[...card.querySelectorAll("input")].map(({ value }) => value),
    card.querySelector('.quoteRow[aria-pressed="true"] .rowTitle')!.textContent,
  ]);
  // The address is that of the Zano wallet, so the payout goes back to where the user came from.
  assert.deepEqual(filled, ["200", "19.7604", wallet.address, "DazodadOrozur"]);
});

test("offers that are missing while the exchanges are down are announced, and arrive by themselves", async (context) => {
  const t = lastFirst(context);
  const { ethereum, options } = await startBridge((end) => t.after(end), temporaryFolder());
  const { answers } = ethereum.services.exchanges.behaviour;
  answers["/desktop/swap/quotes"] = { status: 502 };
  const { page } = await startEthereumApplication(t, { ethereum, ...options });
  await openSwap(page, PASSWORD);
  await page.locator('[data-rate-type="float"]').click();
  await enterDollars(page);
  await waitForText(page, "#extQuoteError", "The exchanges aren't answering right now.");
  const offers = () => page.$eval("#extQuoteList", (list) => list.textContent);
  assert.doesNotMatch(await offers(), /Best rate/);
  await page.waitForSelector("#btnExtSwapCreate:enabled");
  // Nothing is done on the page after this, so the new offers show that it asks again by itself.
  delete answers["/desktop/swap/quotes"];
  await waitForText(page, "#extQuoteList", "Exolix");
  assert.match(await offers(), /Best rate/);
  assert.equal(await page.$eval("#extQuoteError", (error) => error.textContent), "");
});
