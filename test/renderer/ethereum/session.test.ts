// How the page reacts to the engine's reports, and its Settings.
import assert from "node:assert/strict";
import { test } from "node:test";
import type { Page } from "puppeteer-core";
import type { EthereumState } from "../../../app/contract/records/ethereum.js";
import { ACCOUNTS, openUnlockedPage } from "../../support/ethereum-page.js";
import { findAccessibilityFaults } from "../../support/renderer.js";

/**
 * 1.2045 ether, written as a string because this many wei is beyond what a JavaScript number holds
 * exactly.
 */
const BALANCE = { wei: "1204500000000000000", tokens: [] };

/**
 * Runs inside the page, so the change must be serializable. Fields left out keep their earlier
 * value, which lets the tests below build up state push by push.
 */
const push = (page: Page, change: Partial<EthereumState>) =>
  page.evaluate((given) => engine.push(given), change);
const countHistoryCalls = (page: Page) =>
  page.evaluate(() => engine.calls.filter(([method]) => method === "history").length);

test("the pill shows the state of the connection", async () => {
  const page = await openUnlockedPage();
  // The tone is read by position, so the dot must carry its base class first and the tone second.
  const readPill = () =>
    page.evaluate(() => [
      document.getElementById("sidebarStatusDot")!.classList[1],
      document.getElementById("sidebarStatusText")!.textContent,
      document.getElementById("sidebarStatusPill")!.title,
    ]);
  const lastError = "No endpoint answered";
  // The rows are cumulative and their order matters. The third is still offline because lastError
  // persists from the second, and the one waiting for a block still has that error as its title.
  // The last row has a balance and isWaitingForBlock set too, but with the status stopped it shows
  // the bare error instead of promising a retry.
  const cases: [Partial<EthereumState>, tone: string, text: string, title: string][] = [
    [{ status: "connecting" }, "warn", "Connecting…", ""],
    [{ lastError }, "bad", "Offline — reconnecting…", lastError],
    [{ status: "running" }, "bad", "Offline — reconnecting…", lastError],
    [
      { balance: BALANCE },
      "bad",
      "Offline — reconnecting…",
      `Last refresh failed: ${lastError} — retrying automatically`,
    ],
    [{ isWaitingForBlock: true }, "warn", "Waiting for a block…", lastError],
    [{ lastError: null, blockNumber: 21_000_000 }, "ok", "Connected", "Block 21,000,000"],
    [{ status: "stopped" }, "ok", "Connected", "Block 21,000,000"],
    [{ lastError }, "bad", "Offline — reconnecting…", lastError],
  ];
  for (const [change, ...expected] of cases) {
    await push(page, change);
    assert.deepEqual(await readPill(), expected);
  }
  // Built from local time parts (month 0 is January), so the title reads 03:10 PM in any time zone
  // the browser shares with this process.
  const outdatedSince = new Date(2027, 0, 2, 15, 10).getTime();
  await push(page, { status: "running", lastError: null, outdatedSince });
  const [tone, text, title] = await readPill();
  assert.deepEqual([tone, text], ["warn", "Node is out of date"]);
  assert.match(
    title!,
    /newest block is from Jan 2, 2027, 03:10 PM, .* correct this computer's clock/,
  );
  await page.click("#navLock");
  await push(page, { status: "running", lastError: null });
  assert.equal(
    await page.$eval("#sidebarStatusText", (text) => text.textContent),
    "Locked",
    "news of a locked wallet changes nothing",
  );
});

test("new blocks refresh the history at most every 30 seconds, and a changed balance at once", async () => {
  const page = await openUnlockedPage({ blockNumber: 100 });
  // The request made on opening has to be in the baseline, or it would later be mistaken for one
  // caused by a block.
  await page.waitForFunction(() => engine.calls.some(([method]) => method === "history"));
  const before = await countHistoryCalls(page);
  // Freezes the page's clock the given seconds after its last reading, then announces the block.
  // The steps add up, and the result counts history requests since the baseline.
  const mine = async (blockNumber: number, seconds: number) => {
    await page.evaluate((passed) => {
      const now = performance.now() + passed * 1000;
      performance.now = () => now;
    }, seconds);
    await push(page, { blockNumber });
    return (await countHistoryCalls(page)) - before;
  };
  // 10 seconds is too soon; 21 more make 31, so block 102 triggers a request. Block 103 comes only
  // 12 seconds after that one.
  assert.equal(await mine(101, 10), 0);
  assert.equal(await mine(102, 21), 1);
  assert.equal(await mine(103, 12), 1);
  assert.equal(await mine(103, 30), 1, "the block was known");
  await page.evaluate(() => void (engine.answers.history = { error: "busy" }));
  assert.equal(await mine(104, 1), 2);
  assert.equal(
    await mine(105, 1),
    3,
    "an answer that didn't come is asked for with the next block",
  );
  await page.evaluate(
    () => void (engine.answers.history = { ok: true, rows: [], accountIndex: 0 }),
  );
  assert.equal(await mine(106, 1), 4);
  const dollars = {
    address: `0x${"d0".repeat(20)}`,
    symbol: "USDC",
    name: "USD Coin",
    decimals: 6,
  };
  const holding = (balanceAtomic: string) => [{ ...dollars, balanceAtomic }];
  await push(page, { balance: { wei: "2", spendableWei: "1", tokens: holding("0") } });
  assert.equal(await mine(107, 1), 4, "the balance was only unknown");
  // Each entry differs from the balance before it in one respect: spendableWei goes away, then wei
  // rises from 2 to 3, then the token from 0 to 5.
  const changes = {
    "no payment is pending any more": { wei: "2", tokens: holding("0") },
    "ether has arrived": { wei: "3", tokens: holding("0") },
    "a token has arrived": { wei: "3", tokens: holding("5") },
  };
  // Each round adds two requests, one at the push and one with the next block, though only a
  // second has passed. The block after that adds none. From 4, the first round therefore goes 5,
  // 6, 6 and the second 7, 8, 8.
  for (const [index, [change, balance]] of Object.entries(changes).entries()) {
    const known = 4 + 2 * index;
    await push(page, { balance });
    assert.equal((await countHistoryCalls(page)) - before, known + 1, change);
    assert.equal(await mine(108 + 2 * index, 1), known + 2, "the service may have been behind");
    assert.equal(await mine(109 + 2 * index, 1), known + 2);
  }
});

test("the spam filter applies to the history at once, and is undone if it can't be saved", async () => {
  const page = await openUnlockedPage();
  await page.click("#navSettings");
  await page.waitForSelector("#spamFilterToggle:checked");
  const before = await countHistoryCalls(page);
  await page.click("#spamFilterToggle");
  await page.waitForFunction(() =>
    document.getElementById("settingsLog")!.textContent.startsWith("Token spam filter disabled."),
  );
  assert.equal(await countHistoryCalls(page), before + 1);
  await page.evaluate(() => void (engine.answers.configSet = { error: "The disk is full" }));
  // This click tries to turn the filter back on. As saving fails, the box must return to
  // unchecked, the state last saved.
  await page.click("#spamFilterToggle");
  await page.waitForSelector("#spamFilterNote:not([hidden])");
  assert.equal(await page.$("#spamFilterToggle:checked"), null);
});

test("every view is accessible", async () => {
  const page = await openUnlockedPage({ accounts: ACCOUNTS, balance: BALANCE });
  // The ids come from the page itself, so a newly added view is checked without changing this
  // test. Toggling the class shows one view at a time without going through the navigation.
  for (const view of await page.$$eval(".view", (all) => all.map(({ id }) => id))) {
    await page.evaluate((shown) => {
      for (const element of document.querySelectorAll(".view")) {
        element.classList.toggle("hidden", element.id !== shown);
      }
    }, view);
    assert.deepEqual(await findAccessibilityFaults(page), [], view);
  }
});
