import assert from "node:assert/strict";
import { beforeEach, test } from "node:test";
import type { Page } from "puppeteer-core";
import { QUSD_ASSET_ID } from "../../../../app/contract/zano-assets.js";
import { loadModule, openPage } from "../../../support/renderer.js";
import { ZANO_MARKUP } from "../../../support/zano-markup.js";
import type * as modules from "./card-modules.js";

declare const card: typeof modules;
declare global {
  var partner: {
    /** The partner's answers by method. */
    answers: Record<string, unknown>;
    /** Methods whose answers wait for `release`. */
    held: string[];
    release: (() => void)[];
    calls: string[];
    /** The page's clock, in milliseconds. */
    clock: number;
    /** Runs the periodic check for deposits. */
    tick: () => void;
  };
}

const account = (owner: string, coins = ["BTC", "ETH", "USDT_ETH", "USDC_ETH", "BCH"]) => ({
  userId: "1",
  addresses: Object.fromEntries(coins.map((coin) => [coin, `${owner}x${coin.replace("_", "")}`])),
  fee: null,
  minSwapUsd: null,
});
const status = (change: object) => ({
  ok: true,
  data: { enabled: true, proxyConfigured: true, account: null, ...change },
});
const fail = (code: number | null, error = "No") => ({ ok: false, error, status: code });

let page: Page;

async function open(): Promise<void> {
  page = await openPage("start/get-started.html");
  await page.evaluate((markup) => {
    document.body.innerHTML = markup;
    const answers = {
      keptRead: {},
      keptWrite: true,
      walletQr: { ok: true, dataUrl: "data:," },
      zavarDdHealth: { ok: true, data: { up: true } },
      zavarDdExpectDeposit: { ok: true },
      zavarDdDisable: { ok: true },
    };
    globalThis.partner = { answers, held: [], release: [], calls: [], clock: 0, tick() {} };
    performance.now = () => partner.clock;
    globalThis.setInterval = ((tick: () => void) => (partner.tick = tick)) as never;
    globalThis.zano = new Proxy({} as typeof zano, {
      get: (_, method: string) => async (given: unknown) => {
        partner.calls.push(`${method} ${JSON.stringify(given)}`);
        const answer = partner.answers[method];
        if (partner.held.includes(method)) {
          await new Promise<void>((resolve) => partner.release.push(resolve));
        }
        if (!answer && !method.startsWith("on")) throw new Error(`${method} was refused`);
        return answer;
      },
    });
  }, ZANO_MARKUP);
  await loadModule(page, "../../test/renderer/zano/direct-deposit/card-modules.ts", "card");
  await page.evaluate(async () => {
    await card.loadKeptItems();
    card.initReceive();
  });
}

beforeEach(() => open());

const answer = (answers: Record<string, unknown>) =>
  page.evaluate((given) => void Object.assign(partner.answers, given), answers);

/** Unlocks a wallet and opens its Receive view. */
const openWallet = (walletAddress: string) =>
  page.evaluate(async (address) => {
    card.setSessionPassword(null);
    Object.assign(card.state, { walletAddress: "", currentWalletFile: `/wallets/${address}.zan` });
    card.setSessionPassword("secret");
    card.state.walletAddress = address;
    document.getElementById("btnOpenReceive")!.click();
    await new Promise((resolve) => setTimeout(resolve));
  }, walletAddress);

const panel = (name: string) =>
  page.waitForSelector(`[data-dd-panel="${name}"]`, { visible: true });
const texts = (selector: string) =>
  page.$$eval(selector, (found) => found.map(({ textContent }) => textContent));
const value = (id: string) => page.$eval(`#${id}`, (field) => (field as HTMLInputElement).value);
const press = (selector: string) =>
  page.$eval(selector, (button) => (button as HTMLElement).click());
const count = (method: string) =>
  page.evaluate((name) => partner.calls.filter((call) => call.startsWith(name)).length, method);

test("shows the chosen coin's address, while the payment link still pays the wallet itself", async () => {
  await answer({
    zavarDdStatus: status({ account: account("A", ["USDT_ETH", "BCH"]) }),
    zavarDdRefresh: { ok: true, data: {} },
  });
  await openWallet("ZxA");
  await panel("enabled");
  assert.deepEqual(await texts("#recvDdAssets button"), ["Wallet", "USDT", "BCH"]);
  assert.equal(await value("recvAddress"), "ZxA");
  assert.equal(await value("ddSelectedAddr"), "AxUSDTETH");

  await press("#recvDdAssets button:last-child");
  assert.equal(await value("recvAddress"), "AxBCH");
  await page.type("#recvRequestAmount", "3");
  await page.waitForFunction(
    () => document.querySelector<HTMLInputElement>("#recvRequestLink")!.value,
  );
  assert.match(await value("recvRequestLink"), /amount=3&asset=qUSD&to=ZxA$/);
  const caption = "Auto-converts to qUSD\nBitcoin Cash network";
  assert.deepEqual(await texts("#recvQrCaption"), [caption]);
  const lastCode = () =>
    page.evaluate(() => partner.calls.findLast((call) => call.startsWith("walletQr")));
  assert.equal(await lastCode(), 'walletQr "AxBCH"');

  await press("#btnDdDisable");
  await press('#ddDisableConfirm [value="yes"]');
  await panel("disabled");
  assert.equal(await value("recvAddress"), "ZxA");
  assert.match((await lastCode())!, /to=ZxA"$/);
  assert.equal(await page.$("#recvDdSelector:not([hidden])"), null);
});

test("never shows one wallet's addresses, deposits or errors in another", async () => {
  const swaps = [{ id: "of-A", status: "settled", from: "BTC", to_amount: 5 }];
  const held = ["zavarDdRefresh", "zavarDdEnable", "zavarDdStatus"];
  for (const late of [account("A"), null]) {
    await open();
    await answer({
      zavarDdStatus: status({ account: late }),
      zavarDdRefresh: { ok: true, data: { ...late, swaps } },
      zavarDdEnable: fail(null, "A was refused"),
    });
    await openWallet("ZxA");
    await panel(late ? "enabled" : "disabled");
    if (late) await press("#recvDdAssets button:last-child");
    await page.evaluate((methods) => void (partner.held = methods), held);
    await page.evaluate(() => void (partner.clock += 60_000));
    await press("#btnOpenReceive");
    if (!late) await press("#btnDdEnable");

    await answer({ zavarDdStatus: status({ account: null }) });
    await openWallet("ZxB");
    await page.evaluate(async () => {
      partner.held = [];
      for (const release of partner.release) release();
      await new Promise((resolve) => setTimeout(resolve, 10));
    });
    await panel("disabled");
    const shown = await page.$eval("#receiveView", (view) =>
      [view, ...view.querySelectorAll("textarea, input")]
        .map((element) => (element as HTMLInputElement).value ?? element.textContent)
        .join(" "),
    );
    assert.match(shown, /ZxB/);
    assert.doesNotMatch(shown, /Ax|of-A|ZxA|A was refused/);
  }
});

test("says why Direct Deposit can't be turned on", async () => {
  await answer({ zavarDdStatus: status({ enabled: false }) });
  await openWallet("ZxA");
  await panel("disabled");
  const failures = [
    [fail(0), "Can't reach the service. Check your connection and try again."],
    [fail(429), "Service is busy — wait a minute and try again."],
    [fail(400, "Unknown wallet address"), "Unknown wallet address"],
    [fail(null, ""), "Something went wrong. Please try again."],
  ] as const;
  for (const [failure, text] of failures) {
    // The first failure counts as an outage; reopening the view a minute later finds it over.
    await page.evaluate(() => void (partner.clock += 60_000));
    await press("#btnOpenReceive");
    await page.waitForSelector("#btnDdEnable:enabled");
    await answer({ zavarDdEnable: failure });
    await press("#btnDdEnable");
    await page.waitForFunction(
      (words) => document.getElementById("ddEnableError")!.textContent === words,
      {},
      text,
    );
  }

  const hint = async () => [
    ...(await texts("#ddEnableHint")),
    await page.$eval("#btnDdEnable", (button) => (button as HTMLButtonElement).disabled),
  ];
  await answer({ zavarDdHealth: fail(503) });
  await page.evaluate(() => void (partner.clock += 60_000));
  await press("#btnOpenReceive");
  await page.waitForSelector("#ddDownBanner", { visible: true });
  assert.deepEqual(await hint(), [
    "Auto-convert can't be reached. Check your internet connection, or try again shortly.",
    true,
  ]);

  await answer({ zavarDdStatus: status({ proxyConfigured: false }) });
  await openWallet("ZxB");
  await panel("disabled");
  assert.deepEqual(await hint(), ["Direct Deposit isn't available yet. Check back soon.", true]);
});

test("shows an outage beside the addresses, and removes the notice by itself afterwards", async () => {
  const minuteLater = () =>
    page.evaluate(() => {
      partner.clock += 60_000;
      partner.tick();
    });
  const notice = (shown: { visible: true } | { hidden: true }) =>
    page.waitForSelector("#recvDownBanner", shown);
  await answer({
    zavarDdStatus: status({ account: account("A") }),
    zavarDdRefresh: fail(503),
    zavarDdHealth: fail(503),
  });
  await openWallet("ZxA");
  await notice({ visible: true });
  await answer({ zavarDdRefresh: { ok: true, data: {} } });
  await minuteLater();
  await notice({ hidden: true });
  // The service is well, but no longer knows the account.
  await answer({ zavarDdRefresh: fail(404), zavarDdHealth: { ok: true, data: { up: true } } });
  await minuteLater();
  await notice({ visible: true });
  await answer({ zavarDdRefresh: { ok: true, data: {} } });
  await minuteLater();
  await notice({ hidden: true });

  await answer({
    zavarDdStatus: status({ account: null }),
    zavarDdHealth: { ok: true, data: { up: true } },
  });
  await openWallet("ZxB");
  await page.waitForSelector("#btnDdEnable:enabled", { visible: true });
  await answer({ zavarDdEnable: fail(0) });
  await press("#btnDdEnable");
  await page.waitForSelector("#ddEnableError", { visible: true });
  assert.equal(await page.$("#btnDdEnable:enabled"), null);
  assert.equal(await page.$("#recvDownBanner:not([hidden])"), null);
  await minuteLater();
  await page.waitForSelector("#btnDdEnable:enabled");
  await page.waitForSelector("#ddEnableError", { hidden: true });
});

test("lists the latest six deposits, and adds a settled one to the history once", async () => {
  const statuses = ["new", "refunded", "exchanging", "failed", "exchanging", "new", "settled"];
  const swaps = [1, 2, 3, 4, 5, 6, 7].map((day) => ({
    id: `conversion-no-${day}`,
    status: statuses[day - 1],
    from: "BTC",
    from_amount: day / 1000,
    to_amount: 10 * day,
    created_at: Date.UTC(2026, 0, day, 12) / 1000,
  }));
  const payout = { asset_id: QUSD_ASSET_ID, amount: 700_000, is_income: true };
  const transfers = [{ tx_hash: "payout", subtransfers: [payout] }];
  await answer({
    zavarDdStatus: status({ account: account("A") }),
    zavarDdRefresh: { ok: true, data: { swaps } },
    simplewalletState: { status: "running" },
    walletRpc: { ok: true, data: { result: { transfers } } },
  });
  await openWallet("ZxA");
  await page.waitForSelector("#ddRecentList");
  const rows = await texts("#ddRecentList li");
  assert.equal(rows.length, 6);
  assert.equal(rows[0], "0.007 BTC → $70.00 qUSDJan 7 · conve…no-7Deposited");
  // The whole id, which the user can quote to the partner.
  assert.match(rows[2]!, /conversion-no-5Pending$/);
  assert.match(rows[3]!, /conversion-no-4Failed$/);
  assert.match(rows[5]!, /conversion-no-2Refunded$/);
  const [card] = await texts("#directDeposit");
  assert.match(card!, /ZAVAR converts the deposits\. Ask there if one doesn't arrive\./);
  await page.waitForSelector("#history .row");
  assert.deepEqual(await texts("#history .rowEnd .rowTitle"), ["BTC (0.007) → $70.00 qUSD"]);

  await page.evaluate(() => void (partner.clock += 60_000));
  await press("#btnOpenReceive");
  await page.waitForFunction(
    () => partner.calls.filter((call) => call.startsWith("zavarDdRefresh")).length === 2,
  );
  // One write for the order, and one for its payout.
  assert.equal(await count("keptWrite"), 2);
});

test("polls often only while the view is open, and rarely announces an expected deposit", async () => {
  await answer({
    zavarDdStatus: status({ account: account("A") }),
    zavarDdRefresh: { ok: true, data: {} },
  });
  await openWallet("ZxA");
  await panel("enabled");
  await page.waitForFunction(() => partner.calls.some((call) => call.startsWith("zavarDdRefresh")));
  /** Returns the number of refreshes and of announcements so far. */
  const after = async (seconds: number, act: () => void) => {
    await page.evaluate((passed) => void (partner.clock += passed * 1000), seconds);
    await page.evaluate(act);
    await page.evaluate(() => new Promise((resolve) => setTimeout(resolve, 5)));
    return [await count("zavarDdRefresh"), await count("zavarDdExpectDeposit")];
  };
  const look = () => document.getElementById("btnOpenReceive")!.click();
  const tick = () => partner.tick();
  assert.deepEqual(await after(19, look), [1, 1]);
  assert.deepEqual(await after(2, look), [2, 1]);
  assert.deepEqual(await after(60, tick), [3, 1]);
  await page.evaluate(() => card.switchView("wallet"));
  assert.deepEqual(await after(60, tick), [3, 1]);
  assert.deepEqual(await after(240, tick), [4, 1]);
  assert.deepEqual(await after(60, look), [5, 2]);
  assert.deepEqual(await after(3600, tick), [6, 3]);
  await page.evaluate(() => card.setSessionPassword(null));
  assert.deepEqual(await after(3600, tick), [6, 3]);
});
