// How the page shows the active account from the wallet program's answers, however late they arrive.
import assert from "node:assert/strict";
import { test } from "node:test";
import type { Page } from "puppeteer-core";
import { type MoneroPageSetting, openMoneroModules, WALLET } from "../../support/monero-page.js";
import { findAccessibilityFaults } from "../../support/renderer.js";
import type * as modules from "./wallet-modules.js";

declare global {
  var moneroPage: typeof modules;
}

const XMR = 10 ** 12;
const ADDRESSES = ["4", "8"].map((start) => start + "A1b2".repeat(23) + "xyz");
const MAIN = {
  account_index: 0,
  label: "Primary account",
  base_address: ADDRESSES[0],
  balance: "140201979667099866",
  unlocked_balance: "70100989833549933",
};
const SAVINGS = {
  account_index: 1,
  label: "",
  base_address: ADDRESSES[1],
  balance: 2 * XMR,
  unlocked_balance: 2 * XMR,
};
const ACCOUNTS = { subaddress_accounts: [MAIN, SAVINGS] };
const row = (txid: string, height: number, confirmations: number, account = 0) => ({
  txid,
  height,
  confirmations,
  amount: XMR,
  timestamp: 1_798_000_000 + height * 120,
  type: "in",
  subaddr_index: { major: account, minor: 0 },
});
const HISTORY = {
  in: [row("new", 100, 4), row("old", 40, 64)],
  pool: [{ ...row("fresh", 0, 0), timestamp: 1_799_000_000 }],
};
const PRICE = {
  zuderud_eviduv_monero_price: JSON.stringify({ monero: { usd: 200, fetchedAt: Date.now() } }),
};

const AWAY = { error: "no connection to daemon" };

/** The page with its wallet unlocked and read. */
async function open(answers: object, setting: MoneroPageSetting = {}): Promise<Page> {
  const page = await openMoneroModules("wallet-modules.ts", "moneroPage", {
    ...setting,
    answers: { walletQr: { ok: true, dataUrl: "data:," }, ...answers },
  });
  await page.evaluate(async (walletFile) => {
    await moneroPage.loadKeptItems();
    moneroPage.initAccounts();
    moneroPage.initHistory();
    moneroPage.initReceive();
    moneroPage.initWalletDisplay();
    for (const view of document.querySelectorAll(".view")) view.classList.remove("hidden");
    document.getElementById("unlockOverlay")!.classList.add("hidden");
    document.getElementById("sidebarAccountCard")!.hidden = false;
    moneroPage.state.currentWalletFile = walletFile;
    moneroPage.setSessionPassword("right one");
    await moneroPage.renderWallet();
  }, WALLET);
  return page;
}

const textsOf = (page: Page, selector: string) =>
  page.$$eval(selector, (elements) =>
    elements.map((element) => (element as HTMLElement).innerText.replace(/\s+/g, " ").trim()),
  );
const sidebarOf = (page: Page) =>
  textsOf(
    page,
    ".accountLine > span:not(.balanceBadge), #sidebarBalanceAmount, #sidebarBalanceSub",
  );
const valueOf = (page: Page, selector: string) =>
  page.$eval(selector, (field) => (field as HTMLInputElement).value);
const callsOf = (page: Page, method: string) =>
  page.evaluate(
    (name) => engine.calls.filter(([called]) => called === name).map(([, params]) => params),
    method,
  );
const hold = (page: Page, ...methods: string[]) =>
  page.evaluate((held) => void (engine.held = held), methods);
const release = (page: Page, method: string, answer?: object) =>
  page.evaluate((...given) => engine.answer(...given), method, answer);
const update = (page: Page) => page.evaluate(() => moneroPage.updateWallet());
/** Undefined if the last call has read the whole history. */
async function getLastMinHeight(page: Page): Promise<unknown> {
  const last = (await callsOf(page, "get_transfers")).at(-1) as Record<string, unknown>;
  return last.filter_by_height ? last.min_height : undefined;
}
const clickAccount = (page: Page, index: number) =>
  page.$$eval("#accountsList .row", (rows, at) => (rows[at] as HTMLElement).click(), index);

test("shows the accounts as the program reports them, and an unknown balance not as zero", async () => {
  const page = await open({ get_accounts: AWAY, get_transfers: AWAY }, { storage: PRICE });
  assert.deepEqual(await sidebarOf(page), ["Wallet", "savings", "—", "Waiting for sync…"]);
  assert.deepEqual(await textsOf(page, "#balances .amount"), ["—", "—"]);
  assert.equal(await valueOf(page, "#receiveAddress"), "");

  await page.evaluate(
    (accounts, history) => {
      Object.assign(engine.answers, { get_accounts: accounts, get_transfers: history });
      return moneroPage.renderWallet();
    },
    ACCOUNTS,
    HISTORY,
  );
  const value = "≈ $28,040,395.93";
  assert.deepEqual(await sidebarOf(page), ["Primary account", "savings", "140,201.9797", value]);
  assert.deepEqual(await textsOf(page, "#balances .amount"), [
    "140,203.9797 XMR",
    "70,102.9898 XMR",
  ]);
  assert.deepEqual(await textsOf(page, "#accountsList .row"), [
    "#0 Primary account 4A1b .. 2xyz 140,201.9797 XMR",
    "#1 Account #1 8A1b .. 2xyz 2 XMR",
  ]);
  assert.equal(await valueOf(page, "#receiveAddress"), ADDRESSES[0]);
  const badge = await page.$eval(
    "#sidebarLockedBadge",
    (element) => (element as HTMLElement).title,
  );
  assert.deepEqual(badge.split("\n"), [
    "50% of balance locked",
    "70,100.9898 XMR",
    "Unlocks in ~20 min",
    "0 of 10 confirmations",
  ]);
  assert.deepEqual(await findAccessibilityFaults(page), []);

  // During a full scan the reported balance is nothing yet, or only a part.
  await page.evaluate(() => {
    moneroPage.state.program = { status: "running", isScanning: true, scanIsFullScan: true };
    moneroPage.renderBalanceFigures();
  });
  assert.deepEqual(await sidebarOf(page), ["Primary account", "savings", "—", "Waiting for sync…"]);
  assert.deepEqual(await textsOf(page, "#accountsList .rowEnd"), ["—", "—"]);
  assert.equal(await valueOf(page, "#receiveAddress"), ADDRESSES[0]);
  await page.evaluate(() => {
    moneroPage.state.program = { status: "running" };
    moneroPage.renderBalanceFigures();
  });
  assert.deepEqual(await textsOf(page, "#accountsList .rowEnd"), ["—", "—"], "not read again yet");
  await update(page);
  assert.deepEqual(await textsOf(page, "#accountsList .rowEnd"), ["140,201.9797 XMR", "2 XMR"]);
});

test("says that a view-only wallet's balance may be too high", async () => {
  const page = await open({ get_accounts: ACCOUNTS, get_transfers: HISTORY }, { storage: PRICE });
  await page.evaluate(() => {
    moneroPage.state.program = { status: "running", isViewOnly: true };
    moneroPage.renderBalanceFigures();
  });
  const words = "May include XMR you spent";
  assert.equal((await sidebarOf(page)).at(-1), words);
  assert.deepEqual(await textsOf(page, "#balances .hint"), [words, words]);
  assert.ok(await page.$("#sidebarLockedBadge[hidden]"));
});

test("shows the transfers of another account at once, and drops an answer for another session", async () => {
  const get_transfers = { in: [...HISTORY.in, row("own", 100, 20, 1)] };
  const page = await open({ get_accounts: ACCOUNTS, get_transfers });
  assert.equal((await textsOf(page, "#historyList .historyRow")).length, 2);
  await hold(page, "get_accounts", "get_transfers");
  void page.evaluate(() => void moneroPage.renderWallet());
  await clickAccount(page, 1);
  assert.equal(await valueOf(page, "#receiveAddress"), ADDRESSES[1]);
  assert.deepEqual((await sidebarOf(page)).slice(0, 3), ["Account #1", "savings", "2"]);
  assert.equal((await textsOf(page, "#historyList .historyRow")).length, 1);
  assert.equal(await getLastMinHeight(page), 40, "doesn't read the whole history again");

  await page.evaluate(() => moneroPage.setSessionPassword());
  await release(page, "get_accounts");
  await release(page, "get_transfers");
  assert.equal(await valueOf(page, "#receiveAddress"), "");
  assert.deepEqual(await textsOf(page, "#accountsList .row, #historyList .historyRow"), []);

  // The active account is remembered per wallet.
  const active = await page.evaluate((walletFile) => {
    const open = (file: string) => {
      moneroPage.state.currentWalletFile = file;
      moneroPage.setSessionPassword("right one");
      return moneroPage.state.activeAccountIndex;
    };
    return [open("/wallets/other"), open(walletFile)];
  }, WALLET);
  assert.deepEqual(active, [0, 1]);
});

test("a new account shows at once, even if the next read is outdated or fails", async () => {
  const page = await open({ get_accounts: ACCOUNTS, get_transfers: {}, create_account: AWAY });
  const create = async () => {
    await page.click("#btnCreateAccount");
    await page.keyboard.type(" Rent ");
    await page.keyboard.press("Enter");
  };
  await create();
  await page.waitForSelector("#accountLabelError:not([hidden])");
  assert.deepEqual(await textsOf(page, "#accountLabelError"), ["no connection to daemon"]);
  await page.keyboard.press("Escape");

  // This read started before the account existed.
  await hold(page, "get_accounts");
  void page.evaluate(() => void moneroPage.updateWallet());
  await page.evaluate(() => {
    engine.answers.create_account = { account_index: 2, address: "8New" };
  });
  await create();
  await page.waitForSelector("#accountLabelDialog:not([open])");
  await release(page, "get_accounts");
  await release(page, "get_accounts", AWAY);
  assert.deepEqual((await callsOf(page, "create_account")).at(-1), { label: "Rent" });
  assert.deepEqual(await textsOf(page, "#accountsList [aria-current=true] .row"), [
    "#2 Rent 8New 0 XMR",
  ]);
  assert.equal(await valueOf(page, "#receiveAddress"), "8New");
});

test("keeps the history while the node is away, and reads only its end again", async () => {
  const page = await open({ get_accounts: ACCOUNTS, get_transfers: HISTORY });
  const listHashes = () =>
    page.evaluate(() => moneroPage.state.transfers.map(({ txid }) => txid).join(" "));
  assert.equal(await listHashes(), "fresh new old");
  await page.click("#historyList li:nth-child(2) .historyRow");

  const answer = (lists: object) =>
    page.evaluate((given) => void (engine.answers.get_transfers = given), lists);
  await answer({ in: [row("new", 100, 5)], pool: null });
  await update(page);
  assert.equal(await listHashes(), "fresh new old");
  assert.equal(await getLastMinHeight(page), 40);
  const openRow = await page.$eval('#historyList [aria-expanded="true"]', (button) => [
    button === document.activeElement,
    (button as HTMLElement).innerText.includes("5/10 conf"),
  ]);
  assert.deepEqual(openRow, [true, true], "the open row is still open, and has the focus");

  await answer({});
  await update(page);
  assert.equal(await listHashes(), "old", "gone from the pool, and from a block that was replaced");
});

test("keeps what a sender has locked for years apart from what unlocks soon", async () => {
  const locked = { ...row("fraud", 80, 24), unlock_time: 900_000 };
  const get_transfers = { in: [...HISTORY.in, locked] };
  const page = await open({ get_accounts: ACCOUNTS, get_transfers });
  const badge = await page.$eval("#sidebarLockedBadge", (element) => element.ariaLabel);
  assert.match(badge!, /Unlocks in ~12 min\. 4 of 10 confirmations\. 1 XMR locked by the sender$/);
  const notices = await textsOf(page, "#historyList .rowNotice");
  assert.equal(notices.length, 1);
  assert.match(notices[0]!, /^You can't spend this until about .*20[23]\d/);
  assert.deepEqual(await findAccessibilityFaults(page), []);
});
