// The accounts of one phrase: the page shows only the active one's data, however late an answer arrives.
import assert from "node:assert/strict";
import { test } from "node:test";
import type { Page } from "puppeteer-core";
import type {
  AccountView,
  EthereumHistoryRow,
  EthereumState,
} from "../../../app/contract/records/ethereum.js";
import { ACCOUNTS, openUnlockedPage } from "../../support/ethereum-page.js";

const [FIRST, SECOND] = ACCOUNTS as [AccountView, AccountView];
const NEW: AccountView = { ...SECOND, index: 2, label: "Account 3", balanceWei: null };

const RECEIVED: EthereumHistoryRow = {
  hash: "0xaa",
  kind: "eth",
  direction: "in",
  amountAtomic: "1000000000000000000",
  symbol: "ETH",
  decimals: 18,
  from: SECOND.address,
  to: FIRST.address,
  nonce: 0,
  timestamp: 1_798_000_000,
  blockNumber: 100,
  confirmations: 3,
  status: "confirmed",
};

/** The engine's report after an account was selected. */
function activeAccount({ index, address }: AccountView): Partial<EthereumState> {
  const accounts = ACCOUNTS.map((account) => ({ ...account, active: account.index === index }));
  return { accountIndex: index, address, accounts, balance: null };
}

const push = (page: Page, change: Partial<EthereumState>) =>
  page.evaluate((given) => engine.push(given), change);
const hold = (page: Page, ...methods: string[]) =>
  page.evaluate((held) => void (engine.held = held), methods);
const answer = (page: Page, method: string, value?: unknown) =>
  page.evaluate((...given) => engine.answer(...given), method, value);
const countCalls = (page: Page, method: string) =>
  page.evaluate((name) => engine.calls.filter(([called]) => called === name).length, method);
const waitForCalls = (page: Page, method: string, count: number) =>
  page.waitForFunction(
    (name, expected) => engine.calls.filter(([called]) => called === name).length >= expected,
    {},
    method,
    count,
  );
const readValue = (field: Element) => (field as HTMLInputElement).value;
const addressOf = ({ index, address }: AccountView) => ({
  ok: true,
  address,
  path: `m/44'/60'/0'/0/${index}`,
  accountIndex: index,
});
const textOf = (page: Page, selector: string) =>
  page.$eval(selector, (element) => (element as HTMLElement).innerText.replace(/\s+/g, " "));
const clickAccount = (page: Page, index: number) =>
  page.$$eval("#accountsListEth .row", (rows, at) => (rows[at] as HTMLElement).click(), index);
/** The rows' texts; the active one is marked with ">". */
const listAccounts = (page: Page) =>
  page.$$eval("#accountsListEth > li", (rows) =>
    rows.map((row) => {
      const text = (row as HTMLElement).innerText.replace(/\s+/g, " ").trim();
      return row.ariaCurrent === "true" ? `> ${text}` : text;
    }),
  );

test("lists the accounts with their names and balances", async () => {
  const page = await openUnlockedPage({ accounts: ACCOUNTS });
  await page.click("#navAccounts");
  assert.deepEqual(await listAccounts(page), [
    "> #0 Account 1 0xf39Fd6e5…fFb92266 1.2045 ETH",
    "#1 Savings 0x70997970…17dc79C8 6.75 ETH",
  ]);
  assert.equal(await textOf(page, "#accountsEthTotal"), "7.9545 ETH");
  assert.equal(await page.$("#accountsScanning:not([hidden])"), null);

  await push(page, {
    accounts: [{ ...FIRST, balanceWei: null }, SECOND, NEW],
    discoveringAccounts: true,
  });
  assert.equal((await listAccounts(page))[2], "#2 Account 3 0x70997970…17dc79C8 —");
  assert.equal(await textOf(page, "#accountsEthTotal"), "at least 6.75 ETH");
  assert.ok(await page.$("#accountsScanning:not([hidden])"));
  await push(page, { accounts: [{ ...FIRST, balanceWei: null }] });
  assert.equal(await textOf(page, "#accountsEthTotal"), "—");

  const empty = { ...FIRST, balanceWei: "0" };
  const holder = { ...SECOND, balanceWei: "0", holdsTokens: true };
  await push(page, { accounts: [empty, holder] });
  assert.match((await listAccounts(page))[1]!, / 0 ETH \+ tokens$/);
  assert.equal(await textOf(page, "#accountsEthTotal"), "0 ETH + tokens");
  await page.click("#navAccount");
  await page.click("#btnOtherHoldings");
  await page.waitForSelector("#accountsListEth", { visible: true });
  await push(page, {
    accounts: [
      { ...empty, holdsTokens: true },
      { ...holder, holdsTokens: false },
    ],
  });
  assert.ok(await page.$("#otherHoldings[hidden]"), "only other accounts count");
  await push(page, { accounts: [empty, { ...holder, holdsTokens: false }] });
  await page.waitForSelector("#otherHoldings:not([hidden]) ::-p-text(may hold tokens that)");

  await page.click("#navLock");
  assert.deepEqual(await listAccounts(page), []);
  assert.ok(await page.$("#navAccounts[hidden]"));
});

test("selects an account once, and then shows only its data", async () => {
  const page = await openUnlockedPage({ accounts: ACCOUNTS });
  await page.click("#navAccounts");
  await clickAccount(page, 0);
  assert.equal(await countCalls(page, "selectAccount"), 0, "the first one is active already");

  await hold(page, "selectAccount", "history", "receiveAddress");
  await page.$eval("#btnRefresh", (button) => (button as HTMLElement).click());
  await waitForCalls(page, "receiveAddress", 2);
  assert.equal(await countCalls(page, "balances"), 1, "the balance is refreshed with the history");
  await clickAccount(page, 1);
  await clickAccount(page, 1);
  assert.equal(await countCalls(page, "selectAccount"), 1);
  await push(page, activeAccount(SECOND));
  await answer(page, "selectAccount", { ok: true });
  assert.match((await listAccounts(page))[1]!, /^> #1 Savings/);
  assert.equal(await page.$eval("#receiveAddress", readValue), "");

  // The late answers for the first account must not show up in this one.
  await waitForCalls(page, "receiveAddress", 3);
  await answer(page, "receiveAddress", addressOf(FIRST));
  await answer(page, "history", { ok: true, rows: [RECEIVED], accountIndex: 0 });
  await waitForCalls(page, "history", 3);
  assert.equal(await page.$eval("#receiveAddress", readValue), "");
  assert.equal(await page.$("#historyList .historyRow"), null);
  await answer(page, "receiveAddress", addressOf(SECOND));
  await answer(page, "history", { ok: true, rows: [RECEIVED], accountIndex: 1 });
  await page.waitForSelector("#historyList .historyRow");
  assert.equal(await page.$eval("#receiveAddress", readValue), SECOND.address);
});

test("shows the engine's refusal next to the control that caused it", async () => {
  const page = await openUnlockedPage({ accounts: ACCOUNTS });
  await page.click("#navAccounts");
  const busy = "Can't switch accounts while a bridge deposit is in progress.";
  const full = "This wallet is limited to 20 accounts";
  const none = "No such account";
  await page.evaluate((answers) => void Object.assign(engine.answers, answers), {
    selectAccount: { error: busy },
    addAccount: { error: full },
    renameAccount: { error: none },
  });
  await clickAccount(page, 1);
  await page.waitForSelector("#accountsError:not([hidden])");
  assert.equal(await textOf(page, "#accountsError"), busy);
  assert.match((await listAccounts(page))[0]!, /^> /);
  await page.click("#btnAddEthAccount");
  await page.waitForFunction((text) => document.body.innerText.includes(text), {}, full);
  assert.equal(await textOf(page, "#accountsError"), full);

  await page.click('#accountsListEth > li:last-child [title="Rename account"]');
  assert.equal(await page.$eval("#accountLabelInput", readValue), "Savings");
  await page.keyboard.type("Rent");
  await page.keyboard.press("Enter");
  await page.waitForSelector("#accountLabelError:not([hidden])");
  assert.equal(await textOf(page, "#accountLabelError"), none);
  await page.evaluate(() => void (engine.answers.renameAccount = { ok: true }));
  await page.click("#btnAccountLabelOk");
  await page.waitForSelector("#accountLabelDialog:not([open])");
  assert.deepEqual(
    await page.evaluate(() => engine.calls.findLast(([method]) => method === "renameAccount")),
    ["renameAccount", 1, "Rent"],
  );
});

test("ignores reports about another wallet", async () => {
  const page = await openUnlockedPage({ accounts: ACCOUNTS });
  await page.click("#navAccounts");
  const before = await listAccounts(page);
  await push(page, { walletFile: "/wallets/other.ethw", accounts: [NEW], accountIndex: 2 });
  assert.deepEqual(await listAccounts(page), before);
});
