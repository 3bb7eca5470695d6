// How the page shows the wallet program's reports.
import assert from "node:assert/strict";
import { test } from "node:test";
import type { Page } from "puppeteer-core";
import type { MoneroState } from "../../../app/contract/records/monero.js";
import { openUnlockedPage, WALLET } from "../../support/monero-page.js";

const CAUGHT_UP = { walletHeight: 3000, daemonHeight: 3000 };
const SCAN = { isScanning: true, daemonHeight: 3000, scanConfident: true };

/**
 * Takes just the fields that change. Tests count on earlier ones staying as they were.
 */
const push = (page: Page, change: Partial<MoneroState>) =>
  page.evaluate((given) => engine.push(given), change);

/** The pill, the line below it, and the bar's width: "" while it is indeterminate, null while it is hidden. */
const statusOf = (page: Page) =>
  page.evaluate(() => {
    const text = (id: string) => document.getElementById(id)!.textContent.trim();
    const bar = document.getElementById("sidebarSyncBar")!;
    return [
      text("sidebarStatusText"),
      text("sidebarSyncDetail"),
      bar.checkVisibility() ? bar.style.getPropertyValue("--sync-pct") : null,
    ];
  });

test("the sidebar claims no more than the program's reports prove", async () => {
  const page = await openUnlockedPage();
  const fresh = { walletHeight: null, daemonHeight: null, isScanning: false };
  // Each row pairs a report with what the sidebar must show. In the scan at 42%, 1,740 of 3,000
  // blocks are left, and 7,200,000 ms make the 2 hours.
  for (const [change, shown] of [
    [{}, ["Connecting", "Starting the wallet…", ""]],
    [{ daemonHeight: 3000 }, ["Connecting", "Starting the wallet…", ""]],
    [CAUGHT_UP, ["Connected", "Block 3,000", null]],
    [{ ...CAUGHT_UP, isNodeSyncing: true }, ["Node behind", "The node is at block 3,000", ""]],
    [{ ...CAUGHT_UP, nodeUnreachable: true }, ["Offline", "Node not reachable", "0%"]],
    [SCAN, ["Scanning…", "Reading 3,000 blocks", ""]],
    [
      { ...SCAN, scanPct: 42, scanEtaMs: 7_200_000, scanBlocksRemaining: 1740 },
      ["Scanning 42%", "~2 h left · 1,740 blocks to go", "42%"],
    ],
    [
      { ...SCAN, walletUnresponsive: true },
      ["Not responding", "The wallet stopped answering", "0%"],
    ],
    [{ ...CAUGHT_UP, status: "stopping" }, ["Offline", "Sync details", null]],
  ] as const) {
    // Reports build on one another, so each row starts from a full reset. Otherwise the 42% of one
    // row would still stand in the next. The row's own change is spread last and wins.
    const before = { status: "running", scanPct: null, scanEtaMs: null, scanBlocksRemaining: null };
    const flags = { nodeUnreachable: false, isNodeSyncing: false, walletUnresponsive: false };
    await push(page, { ...before, ...flags, ...fresh, ...change } as MoneroState);
    assert.deepEqual(await statusOf(page), shown, JSON.stringify(change));
  }
});

test("calls a history empty only after the wallet has been read", async () => {
  const page = await openUnlockedPage();
  const history = () => page.$eval("#historyList", (list) => list.textContent);
  // These rows are not reset and need their order. The second still has the wallet at block 10 of
  // 3,000. The third has caught up, but with a node that is itself behind, so the history can't be
  // called empty until the fourth clears that flag.
  for (const [change, text] of [
    [{ walletHeight: 10, daemonHeight: 3000 }, /hasn't been read completely yet/],
    [{ nodeUnreachable: true }, /Check your internet connection/],
    [{ ...CAUGHT_UP, nodeUnreachable: false, isNodeSyncing: true }, /hasn't been read completely/],
    [{ isNodeSyncing: false }, /^No transactions yet\.$/],
  ] as const) {
    await push(page, change);
    assert.match(await history(), text);
  }
});

test("the end of a scan refreshes the wallet, and clears the full scan that a restore left pending", async () => {
  // Marks the full scan of this very wallet as still owed, as a restore would leave it.
  const pendingFullScan = { own: { chain: "monero", walletFile: WALLET, startedAt: 1 } };
  const page = await openUnlockedPage({
    config: { pendingFullScan, whatsNewSeenVersion: "2.14.20" },
  });
  const count = (method: string) =>
    page.evaluate((name) => engine.calls.filter(([called]) => called === name).length, method);
  // Asks the stored configuration, not the page, whether the scan is still owed.
  const isOwed = () =>
    page.evaluate(async () => Boolean((await zano.configGet()).pendingFullScan.own));

  await push(page, { ...CAUGHT_UP, ...SCAN, scanIsFullScan: true, scanPct: 10 });
  assert.equal(await page.$eval("#scanBanner", (card) => card.checkVisibility()), true);
  // Counted before the scan ends, so that the refresh can't slip in ahead of the count.
  const readBefore = await count("get_accounts");
  assert.equal(await isOwed(), true);
  // The change from scanning to not scanning is what sets off the refresh and settles the owed
  // scan.
  await push(page, { isScanning: false, scanIsFullScan: false });
  await page.waitForFunction(
    (before) => engine.calls.filter(([called]) => called === "get_accounts").length > before,
    {},
    readBefore,
  );
  assert.equal(await isOwed(), false);
  assert.equal(await page.$eval("#scanBanner", (card) => card.checkVisibility()), false);

  // A new block may hold a payment.
  const readUntilNow = await count("get_transfers");
  await push(page, { walletHeight: 3001, daemonHeight: 3001 });
  // Exactly one more read: a new block must neither be missed nor fetched twice.
  assert.equal(await count("get_transfers"), readUntilNow + 1);

  // A scan is running when the lock comes, so there is progress that could wrongly stay on show.
  await push(page, { ...SCAN, scanIsFullScan: true });
  await page.click("#navLock");
  await page.waitForSelector("#navLock", { hidden: true });
  // The program may go on reporting after the lock. The sidebar must keep saying Locked, with no
  // bar, whatever this report says about the scan.
  await push(page, { status: "running", ...SCAN, scanIsFullScan: true });
  assert.deepEqual(await statusOf(page), ["Locked", "Sync details", null]);
});
