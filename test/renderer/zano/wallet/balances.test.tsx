/*
 * Drives the wallet page's balance code in a browser and checks the texts it leaves in the
 * sidebar, the asset cards and the Send form. open() puts the markup and a fake zano object in
 * place, loads the modules, then sets a password and a wallet file. The fake holds back a request
 * for balances until the test ends it, which receive() does with the balances it is given; the
 * tests then read the page's texts. Amounts are atomic units, so 50,000 of qUSD, with its four
 * decimals, is 5.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import type { Page } from "puppeteer-core";
import { ZANO_ASSET_IDS } from "../../../../app/contract/build-settings.js";
import { QUSD_ASSET_ID, ZANO_ASSET_ID } from "../../../../app/contract/zano-assets.js";
import { loadModule, openPage } from "../../../support/renderer.js";
import { ZANO_MARKUP } from "../../../support/zano-markup.js";
import type * as modules from "../page-modules.js";

declare const zanoPage: typeof modules;
/**
 * Code passed to page.evaluate runs in the page and can't see the test's variables, so the fakes
 * and the tests share these globals there.
 */
declare global {
  /** Ends the pending request for balances. */
  var answer: ((balances: object[]) => void) | undefined;
  /** The assets on the wallet's list. */
  var listed: string[];
}

const SNAPSHOT_KEY = "zuderud_eviduv_header_snapshot";
const { qUSD, BTCX, ETHX, BCHX } = ZANO_ASSET_IDS;
const OFFERED = [qUSD, BTCX, ETHX, BCHX];

interface Holding {
  total: number | string;
  unlocked?: number | string;
  decimals?: number;
}

/**
 * Nothing is locked unless unlocked is given. A total may be a string, as a number above 2^53
 * could lose digits.
 */
function balance(assetId: string, { total, unlocked = total, decimals = 12 }: Holding) {
  return { asset_info: { asset_id: assetId, decimal_point: decimals }, total, unlocked };
}

async function open(storage: Record<string, string> = {}): Promise<Page> {
  // A test's own storage comes second and can replace the epoch. A saved header snapshot survives
  // the start under this epoch; the test that replaces it finds the snapshot gone.
  const page = await openPage("start/get-started.html", {
    storage: { zano_chain_epoch: "hf7-3833000", ...storage },
  });
  await page.evaluate(
    (markup, listed) => {
      document.body.innerHTML = markup;
      Object.assign(globalThis, {
        listed,
        zano: {
          simplewalletState: async () => ({ status: "running" }),
          walletRpc: ({ method }: { method: string }) => {
            if (method === "assets_whitelist_get") {
              const local_whitelist = globalThis.listed.map((asset_id) => ({ asset_id }));
              return Promise.resolve({ ok: true, data: { result: { local_whitelist } } });
            }
            // Other methods wait here until the test calls answer; a later request replaces the
            // function of an earlier one.
            return new Promise((resolve) => {
              globalThis.answer = (balances) =>
                resolve({ ok: true, data: { result: { balances } } });
            });
          },
        },
      });
    },
    ZANO_MARKUP,
    OFFERED,
  );
  await loadModule(page, "../../test/renderer/zano/page-modules.ts", "zanoPage");
  await page.evaluate(() => {
    // Without a password the wallet's calls are refused before they reach the fake.
    zanoPage.setSessionPassword("secret");
    zanoPage.state.currentWalletFile = "/home/anna/wallets/Savings.ZAN";
  });
  return page;
}

/**
 * Runs one refresh from request to result. The old answer is cleared first, or the loop would end
 * at once and resolve a request that is already over. The refresh can't be awaited before the
 * answer is given, since it waits for that answer.
 */
async function receive(page: Page, balances: object[]) {
  await page.evaluate(async (given) => {
    globalThis.answer = undefined;
    const refresh = zanoPage.refreshBalance();
    while (!globalThis.answer) await new Promise((resolve) => setTimeout(resolve));
    (globalThis.answer as (balances: object[]) => void)(given);
    await refresh;
  }, balances);
}

const texts = (page: Page, selector: string) =>
  page.$$eval(selector, (elements) => elements.map(({ textContent }) => textContent));
const sidebar = async (page: Page) =>
  (await texts(page, "#sidebarBalanceAmount, #sidebarBalanceSub")).join(" / ");

test("shows the wallet's holdings and their value", async () => {
  const unpriced = await open();
  // qUSD's own four decimals count, not the twelve that this balance reports: 12,345,000 is
  // 1,234.50.
  const qusd = balance(QUSD_ASSET_ID, { total: 12_345_000 });
  await receive(unpriced, [qusd]);
  assert.equal(await sidebar(unpriced), "1,234.50 / 0 ZANO");

  // Twelve decimals make this 12,345,678.901234567890, which is cut to four places.
  const zano = balance(ZANO_ASSET_ID, { total: "12345678901234567890" });
  await receive(unpriced, [zano]);
  assert.equal(await sidebar(unpriced), "— / 12,345,678.9012 ZANO");
  await receive(unpriced, [qusd, zano]);
  // The plus sign marks ZANO, still without a price, as held on top of the dollar figure, which
  // covers qUSD alone.
  assert.equal(await sidebar(unpriced), "1,234.50 / + 12,345,678.9012 ZANO");

  const price = (usd: number) => ({ usd, fetchedAt: Date.now() });
  const prices = { ZANO: price(10), BTCX: price(79_615.4), ETHX: price(0.5) };
  const page = await open({ zano_wallet_last_prices_v3: JSON.stringify(prices) });
  await receive(page, [qusd, zano]);
  // The sum of 123,456,789.01 for ZANO at $10 and 1,234.50 for qUSD.
  assert.equal(await sidebar(page), "≈ 123,458,023.51 / 12,345,678.9012 ZANO");
  // Each card's price, amount and value run together here: BTCX is "$79,615", "0" and "—", and
  // BCHX, without a price, starts with its amount.
  assert.deepEqual(await texts(page, ".balanceCard"), [
    "qUSD$1.001,234.5≈ $1,234.50",
    "ZANO$10.0012,345,678.9012≈ $123,456,789.01",
    "BTCX$79,6150—",
    "ETHX$0.50000—",
    "BCHX0—",
  ]);
  assert.deepEqual(await texts(page, "#sidebarWalletName"), ["Savings"]);
});

test("shows unknown balances as dashes, not as zeros", async () => {
  const page = await open();
  const note = (record: object) =>
    page.evaluate((given) => {
      zanoPage.noteProgramState({ status: "running", ...given });
      zanoPage.renderHeaderBalance();
    }, record);
  const shown = async () =>
    `${await sidebar(page)} / ${(await texts(page, ".balanceCard > .amount")).join(" ")}`;
  const unknown = "— / — ZANO / — — — — —";
  const scan = { isScanning: true, daemonHeight: 2000 };
  // With each record the wallet reports a balance of zero, and even that must stay hidden: before
  // a height is known, at the start of a scan, halfway, and halfway through a full scan.
  for (const record of [
    { walletHeight: null },
    { ...scan, walletHeight: 0 },
    // The balance of a half-read wallet would be as misleading as zero.
    { ...scan, walletHeight: 1000 },
    { ...scan, walletHeight: 1000, scanIsFullScan: true, scanConfident: true },
  ]) {
    await note(record);
    await receive(page, [balance(QUSD_ASSET_ID, { total: 0 })]);
    assert.equal(await shown(), unknown, JSON.stringify(record));
  }
  // The wallet has caught up with the daemon, so the assets missing from the answer now count as
  // zeros.
  await note({ walletHeight: 2000, daemonHeight: 2000 });
  await receive(page, [balance(QUSD_ASSET_ID, { total: 50_000 })]);
  assert.equal(await shown(), "5.00 / 0 ZANO / 5 0 0 0 0");
});

test("adds the standard assets to the wallet's list once per run, and shows no zeros until then", async () => {
  const page = await open();
  const calls = await page.evaluate(
    async (held) => {
      const sent: string[] = [];
      let list: string[] = [];
      let isNodeAway = true;
      const program = ({ method, params }: { method: string; params: { asset_id: string } }) => {
        sent.push(method.replace("assets_whitelist_", ""));
        if (method === "assets_whitelist_add") {
          list.push(params.asset_id);
          return { status: "OK" };
        }
        if (method === "assets_whitelist_get") {
          return { local_whitelist: list.map((asset_id) => ({ asset_id })) };
        }
        // A held asset is reported once it is on the list, so before that its absence says nothing
        // about what the wallet holds.
        const balances = list
          .filter((id) => held.includes(id))
          .map((asset_id) => ({ asset_info: { asset_id, decimal_point: 4 }, total: 50_000 }));
        return { balances };
      };
      const walletRpc = async (request: Parameters<typeof program>[0]) => ({
        ok: true,
        data: { result: program(request) },
      });
      const walletCheckNode = async () => {
        if (isNodeAway) throw new Error("no_connection_to_daemon");
      };
      Object.assign(zano, { walletRpc, walletCheckNode });
      const refresh = async () => {
        sent.length = 0;
        // Two refreshes at once must not add the assets twice.
        await Promise.all([zanoPage.refreshBalance(), zanoPage.refreshBalance()]);
        // Leaves time for any adding that goes on after both refreshes have ended.
        await new Promise((resolve) => setTimeout(resolve, 50));
        const amounts = [...document.querySelectorAll(".balanceCard > .amount")];
        return `${sent.join(" ")}: ${amounts.map(({ textContent }) => textContent).join(" ")}`;
      };
      const fruitless = await refresh();
      isNodeAway = false;
      const first = await refresh();
      const second = await refresh();
      // A rescan empties the list.
      list = [];
      // Going through starting to running counts as a new run, after which the page reads the list
      // again instead of relying on what it added before.
      for (const status of ["starting", "running"] as const) {
        zanoPage.noteProgramState({ status, walletHeight: 2000 });
      }
      return [fruitless, first, second, await refresh()];
    },
    [QUSD_ASSET_ID, ZANO_ASSET_IDS.ETHX],
  );
  // The four assets are added in pairs, with a new balance after each pair. 50,000 is 5 qUSD but
  // 0.05 ETHX, which has six decimals whatever the balance reports.
  const listing = "getbalance getbalance add add getbalance add add getbalance: 5 0 0 0.05 0";
  // With the node away nothing is added, and the amounts stay unknown except ZANO's, which needs
  // no place on the list. The next refresh adds without another get.
  assert.deepEqual(calls, [
    "get getbalance getbalance: — 0 — — —",
    listing,
    "getbalance getbalance: 5 0 0 0.05 0",
    `get ${listing}`,
  ]);
});

test("an asset that isn't on the wallet's list yet is unknown everywhere, and ZANO isn't", async () => {
  const page = await open();
  const look = () =>
    page.evaluate((qusdId) => {
      zanoPage.state.selectedAssetId = qusdId;
      zanoPage.updateSendDialogBalances();
      zanoPage.populateAssetSelector(document.getElementById("sendAssetSelect"));
      const text = (selector: string) => document.querySelector(selector)!.textContent;
      const [amount, max] = [text(".balanceCard > .amount"), text("#sendBalanceMax")];
      return [
        amount,
        max,
        text("#sendAssetSelect .assetTriggerLabel"),
        String(zanoPage.getMaxSendableAtomic()),
      ];
    }, QUSD_ASSET_ID);
  const zano = balance(ZANO_ASSET_ID, { total: 0 });
  // Takes qUSD, the first of OFFERED, off the list before the page reads it.
  await page.evaluate(() => listed.shift());
  await receive(page, [zano]);
  assert.equal(await sidebar(page), "— / 0 ZANO");
  // A null maximum means unknown; the same call gives 0 below, once qUSD is listed.
  assert.deepEqual(await look(), ["—", "—", "Q Dollar (— qUSD)", "null"]);
  assert.equal(await page.evaluate((key) => localStorage.getItem(key), SNAPSHOT_KEY), null);

  await page.evaluate((assetIds) => {
    globalThis.listed = assetIds;
    for (const status of ["starting", "running"] as const) {
      zanoPage.noteProgramState({ status, walletHeight: 2000 });
    }
  }, OFFERED);
  await receive(page, [zano]);
  assert.equal(await sidebar(page), "0.00 / 0 ZANO");
  assert.deepEqual(await look(), ["0", "0 qUSD", "Q Dollar (0 qUSD)", "0"]);
});

test("the badge shows what share is locked, and for how long", async () => {
  const page = await open();
  // The share is rounded down, so 99.7% gives 99% and 100% is left for a balance with nothing
  // free; 0.4% gives <1% rather than 0%.
  const cases: [Holding, pct: string, firstLine: string][] = [
    [{ total: 1000, unlocked: 0 }, "100%", "100% of balance locked"],
    [{ total: 1000, unlocked: 3 }, "99%", "99% of balance locked"],
    [{ total: 1000, unlocked: 996 }, "<1%", "<1% of balance locked"],
    [{ total: 1000, unlocked: 1000 }, "", ""],
  ];
  // The badge's text, then the lines of its tooltip. An empty tooltip still gives one empty line.
  const badge = () =>
    page.$eval("#sidebarLockedBadge", (element) => [
      element.textContent.trim(),
      ...element.getAttribute("title")!.split("\n"),
    ]);
  for (const [holding, pct, firstLine] of cases) {
    await receive(page, [balance(QUSD_ASSET_ID, holding)]);
    assert.deepEqual((await badge()).slice(0, 2), [pct, firstLine]);
  }

  await page.evaluate(() => {
    // Three of ten blocks are still to come, hence 7 confirmations. At about a minute each they
    // need three minutes, and one has passed since computedAtMs, which leaves 2.
    const computedAtMs = Date.now() - 60_000;
    zanoPage.state.lockedUnlock = { blocksRemaining: 3, pendingCount: 1, computedAtMs };
  });
  // None of these has a price, so no share can be worked out and the badge has no percentage. Two
  // assets are named and the other two counted.
  const unpriced = ["e1", "e2", "e3", ZANO_ASSET_IDS.ETHX].map((assetId) =>
    balance(assetId, { total: 10 ** 12, unlocked: 0 }),
  );
  await receive(page, unpriced);
  assert.deepEqual(await badge(), [
    "",
    "Part of balance locked",
    "1,000,000 ETHX · 1 unknown asset e1 +2 more",
    "Unlocks in ~2 min",
    "7 of 10 confirmations",
  ]);
});

test("shows no amount for an asset without known decimals", async () => {
  const page = await open();
  // Without decimal_point 2,500,000 could be any amount, so a dash stands for it, and the locked
  // badge leaves it out too.
  await receive(page, [{ asset_info: { asset_id: "e1" }, total: 2_500_000, unlocked: 0 }]);
  const shown = await page.evaluate(() => {
    zanoPage.state.selectedAssetId = "e1";
    const picker = document.getElementById("sendAssetSelect");
    zanoPage.populateAssetSelector(picker);
    zanoPage.updateSendDialogBalances();
    const label = picker!.querySelector(".assetTriggerLabel")!.textContent;
    return [label, document.getElementById("sendBalanceMax")!.textContent];
  });
  assert.deepEqual(shown, ["— unknown asset e1", "—"]);
  assert.equal(await page.$eval("#sidebarLockedBadge", (badge) => badge.getAttribute("title")), "");
});

test("Send lists assets that anyone may have named last, and never without their ids", async () => {
  const page = await open();
  const fake = (asset_id: string, ticker: string) => ({
    asset_info: { asset_id, ticker, full_name: "Zano", decimal_point: 2 },
    total: 100_000,
    unlocked: 100_000,
  });
  // ZANO comes last in the answer but first in the list. Of what the other assets claim, the full
  // name "Zano" is dropped, and so is the ticker "ZANO (real)", while plain tickers stay, followed
  // by the first eight characters of the id.
  await receive(page, [
    fake("a60575c9".repeat(8), "ZAN0"),
    fake("b1".repeat(32), "ZANO"),
    fake("c1".repeat(32), "ZANO (real)"),
    balance(ZANO_ASSET_ID, { total: 5 * 10 ** 12 }),
  ]);
  const options = await page.evaluate(() => {
    const picker = document.getElementById("sendAssetSelect")!;
    zanoPage.populateAssetSelector(picker);
    return [...picker.querySelectorAll("[role=option]")].map(({ textContent }) => textContent);
  });
  assert.deepEqual(options, [
    "Zano (5 ZANO)",
    "Q Dollar (0 qUSD)",
    "Wrapped Bitcoin (0 BTCX)",
    "Wrapped Ethereum (0 ETHX)",
    "Wrapped Bitcoin Cash (0 BCHX)",
    "1,000 ZAN0 · unknown asset a60575c9",
    "1,000 ZANO · unknown asset b1b1b1b1",
    "1,000 unknown asset c1c1c1c1",
  ]);
});

test("names what the wallet holds besides the assets with a card", async () => {
  const page = await open();
  const look = () =>
    page.$eval("p#walletOtherAssets", ({ hidden, textContent }) => (hidden ? "" : textContent));
  const fusd = {
    asset_info: { asset_id: "f0".repeat(32), ticker: "FUSD", decimal_point: 4 },
    total: 50_000_000,
  };
  // qUSD has a card and isn't named; 50,000,000 at four decimals is 5,000.
  await receive(page, [balance(QUSD_ASSET_ID, { total: 120_000 }), fusd]);
  assert.equal(await look(), "Also in this wallet: 5,000 FUSD · unknown asset f0f0f0f0");
  await receive(page, [{ ...fusd, total: 0 }]);
  assert.equal(await look(), "");
});

test("drops balances that arrive after a change of wallet", async () => {
  const page = await open();
  const shown = await page.evaluate(async () => {
    const refresh = zanoPage.refreshBalance();
    while (!globalThis.answer) await new Promise((resolve) => setTimeout(resolve));
    // The wallet changes while the request is under way, so the answer belongs to the wallet
    // before and must leave the map of balances empty.
    zanoPage.state.currentWalletFile = "/home/anna/wallets/other.zan";
    globalThis.answer([{ asset_info: { asset_id: "e1", decimal_point: 2 }, total: 5 }]);
    await refresh;
    return zanoPage.state.balancesById.size;
  });
  assert.equal(shown, 0);
});

test("a wallet starts with its own last balances, never with another's", async () => {
  const first = await open();
  await receive(first, [balance(QUSD_ASSET_ID, { total: 50_000 })]);
  const stored = await first.evaluate((key) => localStorage.getItem(key)!, SNAPSHOT_KEY);

  const page = await open({ [SNAPSHOT_KEY]: stored });
  const show = (walletFile: string) =>
    page.evaluate((file) => {
      zanoPage.state.currentWalletFile = file;
      zanoPage.renderSidebarAccountCard();
      zanoPage.renderHeaderBalanceFromCache();
    }, walletFile);
  await show("/home/anna/wallets/Savings.ZAN");
  assert.equal(await sidebar(page), "5.00 / 0 ZANO");
  // Prices arrive before the first balance.
  await page.evaluate(() => zanoPage.renderHeaderBalance());
  assert.equal(await sidebar(page), "5.00 / 0 ZANO");
  // The same path may later belong to a new wallet, so its figures must not come back once they
  // are forgotten.
  await page.evaluate((key) => {
    localStorage.removeItem(key);
    zanoPage.forgetSidebarFigures();
  }, SNAPSHOT_KEY);
  await show("/home/anna/wallets/Savings.ZAN");
  assert.equal(await sidebar(page), "— / — ZANO", "a new wallet under a deleted one's name");
  await show("/home/anna/wallets/savings.zan");
  assert.equal(await sidebar(page), "— / — ZANO");

  const old = await open({ [SNAPSHOT_KEY]: stored, zano_chain_epoch: "" });
  assert.equal(await old.evaluate((key) => localStorage.getItem(key), SNAPSHOT_KEY), null);
});

test("the Send form shows what can be sent, what is pending, and what is left for the fee", async () => {
  const page = await open();
  const look = (assetId: string) =>
    page.evaluate((id) => {
      zanoPage.state.selectedAssetId = id;
      zanoPage.updateSendDialogBalances();
      const ids = ["sendBalanceMax", "sendBalancePending", "sendFeeReserve"];
      return ids.map((element) => document.getElementById(element)!.textContent);
    }, assetId);
  assert.deepEqual(await look(QUSD_ASSET_ID), ["—", "—", ""]);
  // Of 5 qUSD, 2 are free and 3 pending. The 0.005 ZANO is less than a fee, so none of it can be
  // sent, and the note appears for either asset.
  await receive(page, [
    balance(QUSD_ASSET_ID, { total: 50_000, unlocked: 20_000 }),
    balance(ZANO_ASSET_ID, { total: 5 * 10 ** 9 }),
  ]);
  const reserve = "For fees, you have 0.005 ZANO.";
  assert.deepEqual(await look(QUSD_ASSET_ID), ["2 qUSD", "3 qUSD", reserve]);
  assert.deepEqual(await look(ZANO_ASSET_ID), ["0 ZANO", "—", reserve], "no payment is possible");
  // One ZANO less the fee of 0.01 leaves 0.99, and with that much the note goes away.
  await receive(page, [balance(ZANO_ASSET_ID, { total: 10 ** 12 })]);
  assert.deepEqual(await look(ZANO_ASSET_ID), ["0.99 ZANO", "—", ""]);
});
