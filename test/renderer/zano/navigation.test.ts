/*
 * Drives the Zano page in a browser through puppeteer, with fixed answers to the calls it makes to
 * the backend, and checks where its buttons lead. Each test opens a page of its own, which starts
 * at the unlock prompt, and unlocks it if it needs the wallet. What the page then asked of the
 * backend is read from its `requests` list, whose entries begin with the method's name.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import type { Page } from "puppeteer-core";
import type { SimplewalletState } from "../../../app/contract/records/zano.js";
import { openPage } from "../../support/renderer.js";
import { NO_WALLETS } from "../../support/wallet-chooser.js";

const CONFIG = {
  lastWalletPath: "/w/a.zan",
  daemonAddress: "own:1",
  theme: "dark",
  monero: {},
  bitcoin: {},
  ethereum: {},
};
const SAVINGS = { name: "savings", walletFile: "/w/savings.btcw" };
const firstScan: SimplewalletState = {
  status: "running",
  isScanning: true,
  scanIsFullScan: true,
  walletHeight: 5,
  daemonHeight: 1000,
};

/**
 * The answers stay the same for the page's whole life: after a stop, `simplewalletState` still
 * gives `backend`. `nodeAnswers` decides whether a node that is asked for its info counts as
 * reachable.
 */
async function open(backend: SimplewalletState, nodeAnswers = true): Promise<Page> {
  const page = await openPage("zano/index.html", {
    answers: {
      configGet: CONFIG,
      configSet: CONFIG,
      walletFileExists: true,
      listAllWallets: { ...NO_WALLETS, bitcoin: [SAVINGS] },
      simplewalletResolveExe: { resolved: "/bin/simplewallet", candidates: [] },
      simplewalletState: backend,
      simplewalletStart: { ok: true },
      simplewalletStop: { ok: true },
      sessionVerify: { ok: true },
      daemonGetinfo: { ok: nodeAnswers },
      walletRpc: { ok: true, data: { result: { address: "Zx", balances: [] } } },
    },
  });
  await page.waitForSelector("#unlockOverlay:not(.hidden)");
  return page;
}

async function unlock(page: Page): Promise<void> {
  // The newline is typed as Enter, which submits the password.
  await page.type("#unlockPassword", "secret\n");
  await page.waitForSelector("#unlockOverlay.hidden");
}

/**
 * The function runs inside the page, where `requests` lives. It can't see variables of the test,
 * so the name is passed as an argument.
 */
const count = (page: Page, method: string) =>
  page.evaluate((name) => requests.filter(([called]) => called === name).length, method);

test("while locked, the sidebar leads to the list of wallets, and Lock back to the last one's prompt", async () => {
  const page = await open({ status: "stopped" });
  await page.click("#btnUnlockCancel");
  await page.waitForSelector("#welcomeView:not(.hidden)");
  // The welcome view has no sidebar, but Settings do.
  await page.$eval("#navSettings", (item) => (item as HTMLElement).click());
  await page.click("#navWallet");
  await page.waitForSelector("#welcomeView:not(.hidden)");
  // Clicked from within the page, since puppeteer's own click needs a visible element.
  await page.$eval("#navLock", (item) => (item as HTMLElement).click());
  await page.waitForSelector("#unlockOverlay:not(.hidden)");
});

test("opening the wallet view refreshes its history", async () => {
  const page = await open({ status: "running" });
  await unlock(page);
  const isHistoryAsked = (calls: number) =>
    page.waitForFunction(
      (least) =>
        requests.filter((request) => /recent_txs/.test(JSON.stringify(request))).length > least,
      { timeout: 5000 },
      calls,
    );

  // Unlocking already asks for the history once. Waiting for that request first means that the
  // second one can be put down to the click.
  await isHistoryAsked(0);
  await page.click("#navWallet");
  await isHistoryAsked(1);
});

test("Settings work without an open wallet, and a failing file dialog shows its error", async () => {
  const page = await open({ status: "stopped" });
  await page.click("#btnUnlockCancel");
  // The focus follows to the new view.
  assert.equal(await page.evaluate(() => document.activeElement!.id), "welcomeHeading");
  await page.locator('[aria-label="Zano wallet options"]').click();
  await page.locator(".topbarMenu.open ::-p-text(Open Wallet File)").click();
  // `openFileDialog` has no entry among the answers in `open`, so the call fails and its error
  // text has to appear in the note.
  await page.waitForSelector("#welcomeNote ::-p-text(openFileDialog was refused)");

  await page.click("#btnWelcomeSettings");
  await page.click("#btnSettingsOpenWallet");
  await page.waitForSelector("#openWalletNote ::-p-text(openFileDialog was refused)");
  assert.ok(await page.$("#btnSettingsLockWallet:disabled"));
});

test("the sidebar's arrows move the wallet to another node, if there is one", async () => {
  const alone = await open({ status: "running" }, false);
  await unlock(alone);
  await alone.click("#sidebarSwitchNode");
  await alone.waitForSelector("#noOtherNodeDialog[open] ::-p-text(No other node is reachable)");
  // With nowhere to go, the wallet program must be left running.
  assert.equal(await count(alone, "simplewalletStop"), 0);

  const page = await open({ status: "running" });
  await unlock(page);
  await page.click("#sidebarSwitchNode");
  await page.waitForFunction(() => requests.some(([method]) => method === "simplewalletStart"));
  assert.equal(await count(page, "simplewalletStop"), 1);
});

test("changes the node and leaves for another wallet without a question, even during a first scan", async () => {
  const page = await open(firstScan);
  await unlock(page);
  // Waits for the banner, so that the clicks below surely happen while the scan is shown as
  // running.
  await page.waitForSelector("#scanBanner[data-open=true]", { timeout: 5000 });
  await page.click("#sidebarSwitchNode");
  await page.waitForFunction(() => requests.some(([method]) => method === "simplewalletStart"));
  assert.equal(await count(page, "simplewalletStop"), 1);

  await page.click("#btnWalletSwitch");
  await page.locator(`.walletMenu [title="${SAVINGS.walletFile}"]`).click();
  // The savings wallet is listed under bitcoin, so choosing it means leaving for another chain's
  // page.
  await page.waitForFunction(() => requests.some(([method]) => method === "openChain"));
});
