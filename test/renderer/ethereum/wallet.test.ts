// How the page shows the active account from the engine's reports.
import assert from "node:assert/strict";
import { test } from "node:test";
import type { Page } from "puppeteer-core";
import type {
  BalanceSnapshot,
  EthereumHistoryRow,
  EthereumState,
  TokenBalance,
  TxNotice,
} from "../../../app/contract/records/ethereum.js";
import {
  ACCOUNTS,
  openEthereumModules,
  WALLET,
  type EthereumPageSetting,
} from "../../support/ethereum-page.js";
import { findAccessibilityFaults } from "../../support/renderer.js";
import type * as modules from "./wallet-modules.js";

/**
 * The bundle's exports under the name given to openEthereumModules. They exist only in the page.
 */
declare const wallet: typeof modules;

/**
 * Marked as stable, which gives its holdings a dollar value even without a market price. USDC
 * below inherits this and the 6 decimals.
 */
const USDT: TokenBalance = {
  address: "0xdAC17F958D2ee523a2206206994597C13D831ec7",
  symbol: "USDT",
  name: "Tether USD",
  decimals: 6,
  icon: "usdt.svg",
  coingeckoId: "tether",
  stable: true,
  balanceAtomic: "0",
};
/**
 * 50000000 units at 6 decimals are 50 USDC.
 */
const USDC: TokenBalance = {
  ...USDT,
  address: "0xA0b86991c6218b36c1d19D4a2e9Eb0cE3606eB48",
  symbol: "USDC",
  name: "USD Coin",
  icon: "usdc.svg",
  coingeckoId: "usd-coin",
  balanceAtomic: "50000000",
};
/**
 * Holds 38.2 LINK at 18 decimals. The markup in its name has to appear as text wherever the page
 * shows it.
 */
const LINK: TokenBalance = {
  address: "0x514910771AF9Ca656af840dff83E8264EcF986CA",
  symbol: "LINK",
  name: "<b>ChainLink</b>",
  decimals: 18,
  custom: true,
  balanceAtomic: "38200000000000000000",
};
/**
 * A null balance means that it couldn't be read, which is not the same as zero.
 */
const BROKEN: TokenBalance = { ...LINK, address: "0xbb", symbol: "BRK", balanceAtomic: null };
/**
 * 1.2045 ETH, with the tokens in another order than the page should show, so that a missing sort
 * is noticed.
 */
const BALANCE: BalanceSnapshot = { wei: "1204500000000000000", tokens: [USDT, BROKEN, LINK, USDC] };
/**
 * An outgoing payment of 0.25 ETH from the first account to the second, still pending. Other rows
 * are made from it.
 */
const SENT: EthereumHistoryRow = {
  hash: "0xaa",
  kind: "eth",
  direction: "out",
  amountAtomic: "250000000000000000",
  symbol: "ETH",
  decimals: 18,
  from: ACCOUNTS[0]!.address,
  to: ACCOUNTS[1]!.address,
  nonce: 1,
  timestamp: 0,
  blockNumber: 0,
  confirmations: 0,
  status: "pending",
};
/**
 * The answer is marked as the first account's, so it only suits tests in which that account is
 * active.
 */
const historyOf = (...rows: EthereumHistoryRow[]) => ({
  ok: true,
  rows,
  accountIndex: 0,
  unavailable: false,
});

/** The page with its wallet unlocked. */
async function open(record: Partial<EthereumState>, setting: EthereumPageSetting = {}) {
  // The answers are merged separately, because the spread setting alone would replace them whole
  // and lose the one for the QR code.
  const page = await openEthereumModules("wallet-modules.ts", "wallet", {
    ...setting,
    answers: { walletQr: { ok: true, dataUrl: "data:," }, ...setting.answers },
  });
  // The kept items are loaded before the parts of the page start, and the password is set before
  // the first record, so that the record meets an unlocked wallet.
  await page.evaluate(
    async (walletFile, accounts, given) => {
      await wallet.loadKeptItems();
      wallet.initWalletDisplay();
      wallet.initBalances();
      wallet.initHistory();
      wallet.initReceive();
      wallet.initNotices();
      wallet.switchView("account");
      document.getElementById("unlockOverlay")!.classList.add("hidden");
      document.getElementById("sidebarAccountCard")!.hidden = false;
      wallet.state.currentWalletFile = walletFile;
      wallet.setSessionPassword("right one");
      // No balance is included unless the test gives one, so open({}) shows an account whose
      // balance is still unknown.
      engine.push({ status: "running", walletFile, accountIndex: 0, accounts, ...given });
      // Waits for the first history too, so tests can read its rows as soon as this returns.
      await wallet.renderWallet();
    },
    WALLET,
    ACCOUNTS,
    record,
  );
  return page;
}

/**
 * Fields that a change doesn't name keep what earlier pushes gave them, so an empty change just
 * repeats the last report.
 */
const push = (page: Page, change: Partial<EthereumState>) =>
  page.evaluate((given) => engine.push(given), change);
const textsOf = (page: Page, selector: string) =>
  page.$$eval(selector, (elements) => elements.map((element) => element.textContent));
/**
 * The ticker is skipped while hidden, so the result has two texts for a total in dollars and three
 * for an amount in ether.
 */
const sidebarOf = (page: Page) =>
  textsOf(page, "#sidebarBalanceAmount, #sidebarBalanceTicker:not([hidden]), #sidebarBalanceSub");
/**
 * One text per cell, as name, amount and value. An empty last part, as in "ETH|1.2045|", means
 * that no value is shown.
 */
const cellsOf = (page: Page) =>
  page.$$eval("#ethTokensGrid > li", (cells) =>
    cells.map((cell) =>
      [...cell.querySelectorAll("h3, p")].map(({ textContent }) => textContent).join("|"),
    ),
  );
const callsOf = (page: Page, method: string) =>
  page.evaluate((name) => engine.calls.filter(([called]) => called === name), method);

test("sorts known balances by value, and doesn't show an unreadable one as zero", async () => {
  const page = await open({});
  assert.deepEqual(await sidebarOf(page), ["—", "Checking balance…"]);
  assert.deepEqual(await cellsOf(page), ["ETH|—|"]);

  // Ether stays first. USDC has a known value, LINK only an amount, USDT nothing and BRK no known
  // balance, and they follow in that order.
  await push(page, { network: "mainnet", balance: BALANCE });
  assert.deepEqual(await cellsOf(page), [
    "ETH|1.2045|",
    "USDC|50|≈ $50.00",
    "LINK|38.2|",
    "USDT|0|",
    "BRK|—|",
  ]);
  // The stablecoin's dollar is assumed, not a market price, so the total has no "≈".
  assert.deepEqual(await sidebarOf(page), ["$50.00", "+ 1.2045 ETH"]);
  // The tooltip has two lines, one for the missing prices and one for the unreadable balance. The
  // dot doesn't match a line break, so the pattern needs its \n.
  assert.match(
    await page.$eval("#sidebarBalanceAmount", (amount) => (amount as HTMLElement).title),
    /prices are unavailable.+\n.+aren't known/,
  );
  assert.deepEqual(await findAccessibilityFaults(page), []);

  // Without a price for ether and without other holdings there is no sum in dollars, so the
  // sidebar shows the ether itself.
  await push(page, { balance: { wei: "500000000000000000", tokens: [USDT] } });
  assert.deepEqual(await sidebarOf(page), ["0.5", "ETH", "Ethereum mainnet"]);
  await push(page, { balance: { wei: "0", tokens: [] } });
  assert.deepEqual(await sidebarOf(page), ["$0.00", "0 ETH"]);
  // With a known balance and no visible token, the grid has one more cell beside ether's.
  assert.equal((await cellsOf(page)).length, 2);
});

test("shows values from prices, and marks the total as approximate", async () => {
  // The prices are stored before the page opens and dated now, so they count as recent. Token
  // prices are keyed by the address in lower case.
  const fetchedAt = Date.now();
  const storage = {
    zuderud_eviduv_ethereum_price: JSON.stringify({ ethereum: { usd: 3120, fetchedAt } }),
    zuderud_eviduv_ethereum_token_prices: JSON.stringify({
      [LINK.address.toLowerCase()]: { usd: 14, fetchedAt },
    }),
  };
  // 1.2045 × 3,120 = 3,758.04 and 38.2 × 14 = 534.80. With the 50 USDC they make the 4,342.84 of
  // the sidebar. LINK now comes before USDC, since its value is known and larger.
  const page = await open({ balance: BALANCE }, { storage });
  assert.deepEqual((await cellsOf(page)).slice(0, 2), [
    "ETH|1.2045|≈ $3,758.04",
    "LINK|38.2|≈ $534.80",
  ]);
  assert.deepEqual(await sidebarOf(page), ["≈ $4,342.84", "1.2045 ETH"]);
  // Beside an empty balance, a bare price would look like the wallet's money.
  await push(page, { balance: { wei: "0", tokens: [{ ...LINK, balanceAtomic: "0" }] } });
  assert.deepEqual((await cellsOf(page)).slice(0, 2), [
    "ETH|0|$3,120.00 per ETH",
    "LINK|0|$14.00 per LINK",
  ]);
});

test("never shows one account's data in another", async () => {
  const page = await open({ balance: BALANCE }, { answers: { history: historyOf(SENT) } });
  const rows = () => textsOf(page, "#historyList .rowTitle");
  const label = () => textsOf(page, "#sidebarAccountIndexLabel");
  assert.deepEqual(await rows(), ["Sent ETH", "−0.25 ETH"]);
  assert.deepEqual(await label(), ["Account 1"]);

  // Both requests start for the first account and stay unanswered. The render isn't awaited,
  // because it can't finish while they are held.
  await page.evaluate(() => {
    engine.held = ["history", "receiveAddress"];
    void wallet.renderWallet();
  });
  // The account changes while the old requests are still open.
  await push(page, { accountIndex: 1, balance: null });
  // The late answers belong to the account that was left, so neither its rows nor its address may
  // appear.
  await page.evaluate(() => {
    engine.answer("history");
    engine.answer("receiveAddress");
  });
  assert.deepEqual(await rows(), []);
  assert.deepEqual(await label(), ["Savings"]);
  assert.deepEqual(await sidebarOf(page), ["—", "Checking balance…"]);
  // The second part of a cell is the amount. A dash in each shows that no old balance stayed
  // behind.
  assert.equal(
    (await cellsOf(page)).every((cell) => cell.split("|")[1] === "—"),
    true,
  );
  assert.equal(
    await page.$eval("#receiveAddress", (field) => (field as HTMLInputElement).value),
    "",
  );

  // Locks the wallet. The engine still reports a balance afterwards, and none of it may be shown.
  await page.evaluate(() => wallet.setSessionPassword());
  await push(page, { balance: BALANCE });
  assert.deepEqual(await cellsOf(page), ["ETH|—|"]);
});

test("counts pending payments beside the balance", async () => {
  // A contract call goes out as well and counts as a pending send, while an incoming payment
  // doesn't. That makes two of the three rows.
  const call = { ...SENT, hash: "0xbb", kind: "call" } as const;
  const incoming = { ...SENT, hash: "0xcc", direction: "in" } as const;
  const answers = { history: historyOf(SENT, call, incoming) };
  const page = await open({ balance: BALANCE }, { answers });
  assert.deepEqual(await textsOf(page, "#accountsPendingRow:not([hidden])"), [
    "Pending sends: 2 awaiting confirmation",
  ]);
  assert.equal(
    await page.$eval("#sidebarPendingBadge", ({ ariaLabel }) => ariaLabel),
    "2 outgoing transactions pending. Waiting for the next block",
  );
  // Returning the promise makes evaluate wait until the new history is shown.
  await page.evaluate((answer) => {
    engine.answers.history = answer;
    return wallet.renderWallet();
  }, historyOf());
  assert.deepEqual(await textsOf(page, "#accountsPendingRow:not([hidden])"), []);
});

test("a payment keeps its note when another wallet repeats it under another hash", async () => {
  // The note is kept under the first hash only, so the row with the new hash has to find it
  // through sentAs.
  const kept = { zuderud_eviduv_ethereum_tx_notes: JSON.stringify({ [SENT.hash]: "Rent" }) };
  const repeated: EthereumHistoryRow = { ...SENT, hash: "0xdd", status: "confirmed" };
  const history = historyOf({ ...repeated, sentAs: SENT.hash });
  const page = await open({}, { answers: { keptRead: kept, keptWrite: null, history } });
  const row = async () => (await textsOf(page, "#historyList li"))[0]!;
  assert.match(await row(), /Rent.*changed this payment's network fee/);
  // The wallet forgets about the first hash once the payment is settled.
  await page.evaluate((answer) => {
    engine.answers.history = answer;
    return wallet.renderWallet();
  }, historyOf(repeated));
  assert.match(await row(), /Rent/);
  // Without sentAs there is no sign of a changed fee either, so that remark goes.
  assert.doesNotMatch(await row(), /network fee/);
});

test("a history that can't be loaded isn't called empty", async () => {
  // The request as a whole fails here, while the cases below are answers that arrive but are
  // marked as incomplete.
  const page = await open({}, { answers: { history: { error: "busy" } } });
  const shown = () => textsOf(page, "#historyNotice:not([hidden]), #historyList .emptyState");
  assert.match((await shown())[0]!, /^Transaction history is temporarily unavailable/);
  // Only a complete answer without rows may be called empty. The flags decide the other texts:
  // unavailable with rows means local ones, together with degraded it means recent ones from the
  // chain, and degraded alone means a shortened list.
  const cases: [answer: object, text: string][] = [
    [historyOf(), "No transactions yet."],
    [{ ...historyOf(), unavailable: true }, "Transaction history is temporarily unavailable."],
    [{ ...historyOf(SENT), unavailable: true }, "History service unreachable — showing local"],
    [
      { ...historyOf(SENT), unavailable: true, degraded: true },
      "History service unreachable — showing recent on-chain",
    ],
    [{ ...historyOf(SENT), degraded: true }, "Showing recent activity only."],
  ];
  for (const [answer, text] of cases) {
    await page.evaluate((given) => {
      engine.answers.history = given;
      return wallet.renderWallet();
    }, answer);
    assert.ok((await shown())[0]!.startsWith(text), text);
  }
  await page.evaluate(
    (answer) => {
      engine.answers.history = answer;
      return wallet.renderWallet();
    },
    { ...historyOf(), unavailable: true },
  );
  // The history on show is the unavailable one from just before, and the engine's own error adds
  // advice about the connection.
  await push(page, { lastError: "No endpoint answered" });
  assert.match((await shown())[0]!, /Check your internet connection/);
  const wrongDate = "This computer's date seems wrong.";
  // The last error is still in force, but a wrong date explains it better and has to be the only
  // notice.
  await push(page, { wrongDate });
  assert.deepEqual(await shown(), [wrongDate]);
  assert.deepEqual(await sidebarOf(page), ["—", "Balance not known yet"]);
});

test("a payment that comes in after the clock was set back appears in the history", async () => {
  const page = await open({ blockNumber: 100 }, { answers: { history: historyOf() } });
  // The wall clock stands an hour earlier while the running time is a minute ahead. A wait
  // measured with Date.now would seem far from over, so the new block would not lead to a new
  // request.
  await page.evaluate((history) => {
    const [clock, running] = [Date.now(), performance.now()];
    Date.now = () => clock - 3_600_000;
    performance.now = () => running + 60_000;
    engine.answers.history = history;
    engine.push({ blockNumber: 101 });
  }, historyOf(SENT));
  await page.waitForSelector("#historyList .rowTitle");
});

test("an empty history beside a balance says which income it lacks", async () => {
  const page = await open({}, { answers: { history: historyOf() } });
  const shown = () => textsOf(page, "#historyList .emptyState");
  assert.deepEqual(await shown(), ["No transactions yet."]);
  // The history is still empty, but ether and tokens can't have come from nowhere, so the text now
  // has to explain the gap.
  await push(page, { balance: BALANCE });
  assert.match(
    (await shown())[0]!,
    /A new payment can take a minute to appear\. ETH from a contract isn't listed here, but is in your balance/,
  );
});

test("a token is hidden with one click, and comes back from the list of hidden tokens", async () => {
  // A call to USDC's contract. Its title should name the token even after USDC is hidden.
  const paid = { ...SENT, kind: "call", to: USDC.address, amountAtomic: "0" } as const;
  const page = await open({ balance: BALANCE }, { answers: { history: historyOf(paid) } });
  // The engine has no answer for hideToken yet, so the click fails and all five cells stay: ether
  // and the four tokens.
  await page.click('[aria-label="Hide USDC"]');
  assert.equal((await cellsOf(page)).length, 5, "the engine refused to hide it");

  // Plays the engine's part by reporting the tokens with their flags. It starts from BALANCE each
  // time, so the addresses given are the whole hidden set and not an addition to it.
  const hide = (...addresses: string[]) => {
    const tokens = BALANCE.tokens.map((token) =>
      addresses.includes(token.address) ? { ...token, hidden: true as const } : token,
    );
    return push(page, { balance: { ...BALANCE, tokens } });
  };
  await page.evaluate(() => {
    Object.assign(engine.answers, { hideToken: { ok: true }, addToken: { ok: true } });
    engine.held = ["hideToken", "addToken"];
  });
  await page.click('[aria-label="Hide LINK"]');
  // The report without LINK arrives before the reply to the click. The focused button has vanished
  // with its cell by then, so the focus has to move to one that remains.
  await hide(LINK.address);
  await page.evaluate(() => engine.answer("hideToken"));
  await page.waitForFunction(() => document.activeElement?.id === "btnAddToken");
  // The refused attempt for USDC is in the list as well.
  assert.deepEqual(await callsOf(page, "hideToken"), [
    ["hideToken", USDC.address],
    ["hideToken", LINK.address],
  ]);

  await hide(USDT.address, USDC.address, BROKEN.address, LINK.address);
  // The empty text is the extra cell that stands in the grid once no token is visible.
  assert.deepEqual(await cellsOf(page), ["ETH|1.2045|", ""]);
  assert.deepEqual(await textsOf(page, "#historyList .rowTitle"), ["Contract call (USDC)", ""]);
  await page.click("#btnAddToken");
  const hidden = () =>
    page.$$eval("#addTokenDialog[open] #hiddenTokens .row", (rows) =>
      rows.map((row) =>
        [row.querySelector(".rowTitle"), row.lastElementChild]
          .map((part) => part?.textContent)
          .join("|"),
      ),
    );
  // The hidden tokens are sorted like those in the grid, and an unreadable balance is again not
  // called zero.
  assert.deepEqual(await hidden(), ["USDC|50", "LINK|38.2", "USDT|0", "BRK|Balance unknown"]);
  assert.deepEqual(await findAccessibilityFaults(page), []);

  await page.locator("#hiddenTokens .row ::-p-text(LINK)").click();
  // LINK is back in the report while the reply is still held, so it has already left the list of
  // the open dialog.
  await hide(USDT.address, USDC.address, BROKEN.address);
  assert.equal((await hidden()).length, 3);
  await page.evaluate(() => engine.answer("addToken"));
  await page.waitForSelector("#addTokenDialog:not([open])");
  assert.deepEqual(await callsOf(page, "addToken"), [["addToken", LINK.address]]);
  assert.deepEqual(await cellsOf(page), ["ETH|1.2045|", "LINK|38.2|"]);

  await page.evaluate(() => wallet.setSessionPassword());
  // The list has to be gone from the document, not just out of sight.
  assert.equal(await page.$("#hiddenTokens"), null, "a locked wallet tells nothing");
});

test("only a hidden token that the user added can be removed, once for a double click", async () => {
  // LINK is custom and USDC is not, so there is exactly one Remove button for the two rows.
  const tokens = [USDC, LINK].map((token): TokenBalance => ({ ...token, hidden: true }));
  const page = await open({ balance: { wei: "0", tokens } });
  await page.click("#btnAddToken");
  assert.deepEqual(await textsOf(page, "#hiddenTokens .rowAction"), ["Remove"]);
  // No answer is set for removeToken, so this first try fails and leaves an error that the
  // successful one has to clear.
  await page.click("#hiddenTokens .rowAction");
  await page.waitForSelector("#addTokenError:not([hidden])");

  await page.evaluate(() => {
    engine.answers.removeToken = { ok: true };
    engine.held = ["removeToken"];
    // Forgets the earlier calls, so the counts below cover only the double click and what follows
    // it.
    engine.calls.length = 0;
  });
  // The reply is held, so the second click comes while the first removal is still under way and
  // must not start another.
  await page.click("#hiddenTokens .rowAction", { count: 2 });
  // LINK leaves the report before the reply. The dialog stays open, and the focus goes to its
  // address field because the clicked button is gone.
  await push(page, { balance: { wei: "0", tokens: tokens.slice(0, 1) } });
  await page.evaluate(() => engine.answer("removeToken"));
  await page.waitForFunction(() => document.activeElement?.id === "addTokenAddress");
  assert.deepEqual(await callsOf(page, "removeToken"), [["removeToken", LINK.address]]);
  assert.equal((await callsOf(page, "history")).length, 1, "its transfers still show");
  assert.deepEqual(await textsOf(page, "#addTokenError:not([hidden])"), []);
  assert.deepEqual(await textsOf(page, "#hiddenTokens .rowTitle"), ["USDC"]);
  assert.deepEqual(await textsOf(page, "#hiddenHoldings"), ["Hidden: 50 USDC"]);
});

test("hidden tokens that the account has some of still count, and come back with one click", async () => {
  // Has the symbol of USDT and LINK's large balance, but an address of its own.
  const fake: TokenBalance = { ...LINK, address: `0x${"c0".repeat(20)}`, symbol: "USDT" };
  const hidden = [USDT, USDC, LINK, fake, BROKEN].map((token): TokenBalance => ({
    ...token,
    hidden: true,
  }));
  const page = await open({ balance: { wei: "0", tokens: hidden } });
  const line = () => textsOf(page, "#hiddenHoldings");
  // Only real holdings are named: USDT is zero, BRK is unknown and the imitation is left out.
  assert.deepEqual(await line(), ["Hidden: 50 USDC, 38.2 LINK"]);
  // Hiding doesn't take away money, so the 50 USDC still count in the total.
  assert.deepEqual(await sidebarOf(page), ["$50.00", "0 ETH"]);
  assert.deepEqual(await findAccessibilityFaults(page), []);

  await page.evaluate(() => {
    engine.answers.addToken = { ok: true };
    engine.held = ["addToken"];
  });
  await page.focus("#hiddenHoldings button");
  await page.keyboard.press("Enter");
  // Puts the visible USDC at index 1 and leaves the original list as it was, so LINK stays hidden.
  await push(page, { balance: { wei: "0", tokens: hidden.with(1, USDC) } });
  await page.evaluate(() => engine.answer("addToken"));
  await page.waitForFunction(() => document.activeElement?.id === "btnAddToken");
  assert.deepEqual(await callsOf(page, "addToken"), [["addToken", USDC.address]]);
  assert.deepEqual(await line(), ["Hidden: 38.2 LINK"]);

  // Another account, whose tokens haven't been read yet.
  const unread = hidden.map((token) => ({ ...token, balanceAtomic: null }));
  await push(page, { accountIndex: 1, balance: { wei: "0", tokens: unread } });
  // The line is still there but empty. Unread balances are neither listed nor taken for zero, so
  // the sidebar shows the ether and not a total of $0.00.
  assert.deepEqual(await line(), [""]);
  assert.deepEqual(await sidebarOf(page), ["0", "ETH", "Ethereum mainnet"]);
});

test("adds a token after showing what its contract says", async () => {
  // A contract tells its symbol, name and decimals, but not whether the wallet lists it or what
  // the account holds.
  const meta = { ...LINK, custom: undefined, balanceAtomic: undefined };
  const page = await open(
    { balance: { ...BALANCE, tokens: [USDT] } },
    { answers: { tokenMeta: meta, addToken: { error: "No Ethereum wallet is open" } } },
  );
  const confirm = "#btnAddTokenConfirm:enabled";
  const problem = () => textsOf(page, "#addTokenError:not([hidden])");
  await page.click("#btnAddToken");
  // One digit too many for an address.
  await page.type("#addTokenAddress", `${LINK.address}0`);
  await page.keyboard.press("Enter");
  assert.match((await problem())[0]!, /^That doesn't look like a contract address/);
  await page.keyboard.press("Backspace");
  await page.waitForSelector(confirm);
  // The corrected address was looked up without another key press, and the malformed one never
  // reached the engine.
  assert.equal((await callsOf(page, "tokenMeta")).length, 1);
  assert.match(
    (await textsOf(page, "#addTokenPreview"))[0]!,
    /LINK<b>ChainLink<\/b> · 18 decimals/,
  );

  // Enter now adds the token, as the preview is there. The engine refuses, so the dialog stays
  // open with its reason and can be tried again.
  await page.keyboard.press("Enter");
  await page.waitForSelector("#addTokenError:not([hidden])");
  assert.deepEqual(await problem(), ["No Ethereum wallet is open"]);
  await page.evaluate(() => {
    engine.answers.addToken = { ok: true };
  });
  await page.click(confirm);
  await page.waitForSelector("#addTokenDialog:not([open])");
  // The engine lists the new token before it has read its balance, so the cell shows a dash and
  // not a zero.
  await push(page, { balance: { ...BALANCE, tokens: [USDT, { ...LINK, balanceAtomic: null }] } });
  assert.deepEqual((await cellsOf(page)).at(-1), "LINK|—|");

  // The dialog opens empty again, and a listed token can't be added twice.
  await page.click("#btnAddToken");
  assert.equal(
    await page.$eval("#addTokenAddress", (field) => (field as HTMLInputElement).value),
    "",
  );
  await page.type("#addTokenAddress", LINK.address);
  await page.waitForSelector("#addTokenPreview");
  assert.deepEqual(await problem(), ["LINK is already in your token list."]);
  // The preview still appears, but the button to add it stays disabled.
  assert.equal(await page.$(confirm), null);
});

test("says that an imitation isn't the known token, before it is added and in place of its value", async () => {
  // A variation on the symbol of USDT at an address that isn't USDT's.
  const fake = { ...LINK, symbol: "USDT.e", name: "Tether USD", decimals: 6 };
  const page = await open({ balance: { wei: "0", tokens: [] } }, { answers: { tokenMeta: fake } });
  const text = "Not the USDT that this wallet knows. It may be worth nothing.";
  await page.click("#btnAddToken");
  await page.type("#addTokenAddress", fake.address);
  await page.waitForSelector("#addTokenPreview");
  assert.deepEqual(await textsOf(page, '#addTokenPreview [role="alert"]'), [text]);
  assert.deepEqual(await findAccessibilityFaults(page), []);

  // 8000000000 units at 6 decimals are 8,000. The warning takes the place of a value, and the
  // cell's heading gains a shortened address to tell it from the real one.
  const held = { ...fake, balanceAtomic: "8000000000" };
  await push(page, { balance: { wei: "0", tokens: [held, USDT] } });
  assert.deepEqual((await cellsOf(page)).slice(1), [
    `USDT.e0x514910…EcF986CA|8,000|${text}`,
    "USDT|0|",
  ]);
});

test("offers the tokens behind hidden transfers that the account holds, but no fakes", async () => {
  // In order: a token that is held, one with nothing left, one whose symbol imitates USDC, one
  // whose symbol is a web address, and another contract with LINK's symbol.
  const [link, empty, fake, advert, other] = [
    { address: LINK.address, symbol: "LINK", decimals: 18 },
    { address: `0x${"e1".repeat(20)}`, symbol: "GONE", decimals: 18 },
    { address: `0x${"e2".repeat(20)}`, symbol: "U5DC", decimals: 6 },
    { address: `0x${"e3".repeat(20)}`, symbol: "claim-eth.io", decimals: 0 },
    { address: `0x${"e4".repeat(20)}`, symbol: "LINK", decimals: 0 },
  ] as const;
  const page = await open({ balance: { wei: "0", tokens: [USDT] } });
  // Below a long history, nobody would find it.
  const line = () => textsOf(page, "#ethTokensGrid ~ #hiddenTransfers:not([hidden])");
  // The address is in lower case here and in mixed case in the list of unlisted tokens. They have
  // to be recognised as the same contract.
  const received = { ...SENT, kind: "token", contractAddress: LINK.address.toLowerCase() } as const;
  // The line appears only for hidden transfers that could be of a real token. Imitations and
  // adverts alone don't bring it up.
  const cases: [string, object, shown: number][] = [
    ["fakes alone", { ...historyOf(), unlistedTokens: [fake, advert] }, 0],
    ["a transfer that shows", { ...historyOf(received), unlistedTokens: [link] }, 0],
    [
      "a hidden transfer",
      { ...historyOf(), unlistedTokens: [fake, link, empty, advert, other] },
      1,
    ],
  ];
  for (const [name, history, shown] of cases) {
    await page.evaluate((answer) => {
      engine.answers.history = answer;
      return wallet.renderWallet();
    }, history);
    assert.equal((await line()).length, shown, name);
  }
  assert.deepEqual(await findAccessibilityFaults(page), []);

  // There is no answer for tokenBalances yet, so the dialog has to say that the check failed and
  // not that the account holds nothing.
  await page.click("#btnAddTransferredToken");
  const dialog = () => textsOf(page, "#addTokenDialog");
  await page.waitForFunction(() => document.body.textContent.includes("Couldn't check which"));
  await page.click("#btnAddTokenCancel");
  // In the order in which the addresses are asked for: 2,000 LINK, nothing, and a number of 70
  // digits that the page has to cope with.
  const amounts = [`2000${"0".repeat(18)}`, "0", "7".repeat(70)];
  await page.evaluate(
    (balances, tokenMeta) => {
      Object.assign(engine.answers, { tokenBalances: { ok: true, balances }, tokenMeta });
    },
    amounts,
    { ...link, name: "Claim at link.example" },
  );
  await page.click("#btnAddTransferredToken");
  await page.waitForSelector("#unlistedTokens");
  // The failed try asked too, so the last call is taken. The imitation and the advert were dropped
  // before their balances were asked for.
  const asked = (await callsOf(page, "tokenBalances")).at(-1);
  assert.deepEqual(asked, ["tokenBalances", [link, empty, other].map(({ address }) => address)]);
  const offers = await textsOf(page, "#unlistedTokens button");
  // Four letters of symbol and the first ten characters of the address make 14. The token with a
  // zero balance isn't offered, and the address tells the two named LINK apart.
  assert.deepEqual(
    offers.map((text) => text.slice(0, 14)),
    ["LINK0x51491077", "LINK0xe4e4e4e4"],
  );
  assert.deepEqual(await findAccessibilityFaults(page), []);
  await page.click("#unlistedTokens button");
  await page.waitForSelector("#btnAddTokenConfirm:enabled");
  // The decimals follow the symbol directly, so the name that the contract gives, which mentions a
  // site, is left out.
  assert.match((await dialog())[0]!, new RegExp(`LINK · 18 decimals${LINK.address}`));

  await page.evaluate(() => wallet.setSessionPassword());
  assert.equal(await page.$("#unlistedTokens"), null, "a locked wallet tells nothing");
  assert.deepEqual(await line(), []);
});

test("a notice waits until no other dialog is open, and never shows over a locked wallet", async () => {
  const notice: TxNotice = {
    id: "0xaa:unsent",
    kind: "unsent",
    hash: "0xaa",
    txKind: "eth",
    to: ACCOUNTS[1]!.address,
    amountAtomic: "1",
    symbol: "ETH",
    decimals: 18,
  };
  // Two notices about different transactions. The engine stub keeps both in its record to the end,
  // even after they are seen.
  const txNotices = [notice, { ...notice, id: "0xbb:unsent" }];
  const page = await open({});
  const isShown = () => page.$("#txNoticeDialog[open]").then(Boolean);
  /** The engine keeps reporting, each time with all the unseen notices. */
  const untilShown = () =>
    page.waitForFunction(() => {
      // Runs at each poll, so the page gets fresh reports until the notice opens.
      engine.push({});
      return document.querySelector("#txNoticeDialog[open]");
    });
  const untilSeen = (count: number) =>
    page.waitForFunction(
      (wanted) => engine.calls.filter(([method]) => method === "noticeSeen").length === wanted,
      {},
      count,
    );

  // Another dialog is open.
  await page.click("#btnAddToken");
  // The notices arrive while the other dialog is open and have to wait. Closing it doesn't show
  // them by itself, as a later report does that.
  await push(page, { txNotices });
  assert.equal(await isShown(), false);
  await page.click("#btnAddTokenCancel");
  await untilShown();

  await page.evaluate(() => wallet.setSessionPassword());
  // Locking closes the notice, but that isn't the user reading it, so nothing may be reported as
  // seen.
  await page.waitForSelector("#txNoticeDialog:not([open])");
  await push(page, {});
  assert.equal(await isShown(), false);
  await untilSeen(0);

  await page.evaluate(() => wallet.setSessionPassword("right one"));
  await untilShown();
  // The user was typing when it opened.
  await page.keyboard.type(" 1 \n");
  assert.equal(await isShown(), true);
  // Tab moves to the button on purpose, and then Enter does dismiss it.
  await page.keyboard.press("Tab");
  await page.keyboard.press("Enter");
  await untilSeen(1);
  // The second notice follows only after the first is dismissed. Escape counts as having seen it
  // too.
  await untilShown();
  await page.keyboard.press("Escape");
  await untilSeen(2);
  // The report still contains both notices, so the page itself has to remember which ones were
  // dismissed.
  await push(page, {});
  assert.equal(await isShown(), false);
  const seen = (await callsOf(page, "noticeSeen")).map(([, id]) => id as string);
  // Sorted, because the order in which the two are shown isn't part of what is tested.
  assert.deepEqual(seen.sort(), ["0xaa:unsent", "0xbb:unsent"]);
});
