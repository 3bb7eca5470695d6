/*
 * Drives the settings page in a browser, from the click on the rescan button to the requests that
 * reach the backend. The tests steer the backend through globals in the page: reportScan sends
 * progress, endRescan finishes the work, and requests and outside show what the page asked for and
 * left behind. Most tests go through the same dialogs first and then compare a snapshot of the
 * dialog and the page state. The last one calls the page's handling of a pending full scan
 * directly.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import type { Page } from "puppeteer-core";
import {
  NEW_YORK,
  openSettingsPage,
  PASSWORD,
  SEOUL,
  settle,
  WALLET,
} from "../../../support/zano-settings-page.js";

const textOf = (page: Page, id: string) => page.$eval(`#${id}`, (element) => element.textContent);

/**
 * Goes through the settings button, the confirmation and the password prompt, in that order. The
 * newline after the password submits the prompt. A successful rescan is still running when this
 * returns, so the caller has to end it.
 */
async function startRescan(page: Page): Promise<void> {
  await page.click("#btnSettingsRescanWallet");
  await page.click("#btnConfirmRescan");
  await page.type("#pwdConfirmInput", `${PASSWORD}\n`);
  await settle(page);
}

/** The state of the dialog and the page, during and after a rescan. */
const look = (page: Page) =>
  page.evaluate(() => ({
    isOpen: document.querySelector<HTMLDialogElement>("#rescanDialog")!.open,
    isHeld: document.querySelector<HTMLButtonElement>("#btnRescanCancel")!.disabled,
    isBusy: settingsPage.state.uiBusy,
    isRescanning: settingsPage.state.rescanInProgress,
  }));

test("a rescan shows its progress, and then reopens the wallet", async () => {
  const page = await openSettingsPage({
    config: { autoSelectNode: true },
    nodes: { [SEOUL]: {} },
  });
  await startRescan(page);
  // The progress callback must exist before the test can call it.
  await page.waitForFunction(() => globalThis.reportScan !== undefined);
  // The 300,000 ms become about 5 minutes, the height gets a thousands separator, and one transfer
  // takes the singular "transaction".
  await page.evaluate(() =>
    reportScan!({ pct: 42, etaMs: 300_000, height: 3833, target: 9000, transferCount: 1 }),
  );
  assert.equal(
    await textOf(page, "rescanProgressText"),
    "Scanning — 42% · ~5 min left · block 3,833 · 1 transaction found",
  );
  assert.equal(await textOf(page, "sidebarStatusText"), "Scanning 42%");
  // Without any figures the text falls back to a plain sentence, and zero transfers aren't
  // mentioned.
  await page.evaluate(() =>
    reportScan!({ pct: null, etaMs: null, height: null, target: null, transferCount: 0 }),
  );
  assert.equal(await textOf(page, "rescanProgressText"), "Scanning the blockchain…");
  // The browser lets a second Escape through if nothing else happened in between.
  for (let press = 0; press < 3; press++) await page.keyboard.press("Escape");
  assert.deepEqual(await look(page), {
    isOpen: true,
    isHeld: true,
    isBusy: true,
    isRescanning: true,
  });

  // Until this call the rescan is pending, which is why Escape couldn't close the dialog above.
  await page.evaluate(() => endRescan());
  await settle(page);
  assert.deepEqual(await look(page), {
    isOpen: false,
    isHeld: false,
    isBusy: false,
    isRescanning: false,
  });
  // The filter keeps the order of the requests, so the comparison also proves that the wallet is
  // started only after the rescan. Both requests carry the password typed into the prompt.
  const sent = await page.evaluate(() =>
    requests.filter(([name]) => /^walletRescan$|^simplewalletStart$/.test(name as string)),
  );
  assert.deepEqual(sent, [
    ["walletRescan", { walletFile: WALLET, password: PASSWORD, daemonAddress: SEOUL }],
    [
      "simplewalletStart",
      { walletFile: WALLET, password: PASSWORD, rpcBindIp: "127.0.0.1", rpcBindPort: 12233 },
    ],
  ]);
});

test("a failed rescan reopens the wallet too, and keeps its reason on screen", async () => {
  const page = await openSettingsPage({ refusals: { walletRescan: "The node is gone." } });
  await startRescan(page);
  assert.equal(await textOf(page, "rescanProblem"), "Rescan failed: The node is gone.");
  // The dialog stays open so that the reason can be read, but its button is enabled again and the
  // page is no longer busy.
  assert.deepEqual(await look(page), {
    isOpen: true,
    isHeld: false,
    isBusy: false,
    isRescanning: false,
  });
  assert.equal(await page.evaluate(() => outside.backend.daemonAddress), NEW_YORK);
});

test("a rescan needs the password, and warns if it would discard a running scan", async () => {
  const page = await openSettingsPage();
  await page.evaluate(() =>
    settingsPage.paintSyncDetails({ status: "running", isScanning: true, scanPct: 60 }),
  );
  await page.click("#btnSettingsRescanWallet");
  assert.equal(await page.$eval("#rescanScanLoss", (notice) => notice.checkVisibility()), true);
  await page.click("#btnConfirmRescan");
  // Escape here leaves the password prompt without an answer, so no walletRescan may be sent and
  // the page mustn't stay busy.
  await page.keyboard.press("Escape");
  await settle(page);
  const { isBusy } = await look(page);
  const called = await page.evaluate(() => requests.map(([name]) => name));
  assert.deepEqual([isBusy, called.includes("walletRescan")], [false, false]);
});

test("reports the end of a pending scan once, and only for its own wallet", async () => {
  const caughtUp = { walletHeight: 5000, daemonHeight: 5000 };
  // Each `ended` lists three answers: two from calls made at the same moment and one from a later
  // call. A scan without a wallet, of another chain or of another wallet is never reported, and
  // neither is one whose wallet height is still 0.
  const cases = [
    { pending: {}, ended: [false, false, false] },
    { pending: { walletFile: WALLET }, ended: [true, false, false] },
    {
      pending: { walletFile: WALLET },
      heights: { ...caughtUp, walletHeight: 0 },
      ended: [false, false, false],
    },
    { pending: { walletFile: WALLET, chain: "monero" as const }, ended: [false, false, false] },
    { pending: { walletFile: "/wallets/Savings.zan" }, ended: [false, false, false] },
  ];
  const page = await openSettingsPage();
  for (const { pending, heights = caughtUp, ended } of cases) {
    const scan = { chain: "zano" as const, walletFile: "", startedAt: 1, ...pending };
    const answers = await page.evaluate(
      async (scan, heights) => {
        outside.config.pendingFullScan = { scan };
        report({ status: "starting", scanIsFullScan: true });
        // The first two calls overlap, so a check that cleared the pending scan too late would
        // report the same end twice.
        const finish = () => settingsPage.finishPendingFullScan(heights);
        return [...(await Promise.all([finish(), finish()])), await finish()];
      },
      scan,
      heights,
    );
    assert.deepEqual(answers, ended, JSON.stringify(pending));
    const left = await page.evaluate(() => outside.config.pendingFullScan);
    // Only a reported scan is cleared from the configuration. One that belongs elsewhere or hasn't
    // finished must stay there unchanged.
    assert.deepEqual(left, { scan: ended[0] ? null : scan });
  }
});
