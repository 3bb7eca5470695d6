import assert from "node:assert/strict";
import { test } from "node:test";
import { h } from "preact";
import { renderToStaticMarkup } from "preact-render-to-string";
import type { Page } from "puppeteer-core";
import { Sidebar } from "../../../../app/renderer/lib/page/sidebar.js";
import type { SyncRecord } from "../../../../app/renderer/lib/sync/describe-sync.js";
import type * as pageModule from "../../../../app/renderer/lib/sync/sync-details.js";
import { loadModule, openPage } from "../../../support/renderer.js";

declare const syncDetails: typeof pageModule;
declare global {
  var restarts: number;
  /** Finishes the pending restart. */
  var finish: () => void;
  /** Runs the panel's timer once. */
  var tick: (() => void) | undefined;
}

const silentScan: SyncRecord = {
  status: "running",
  isScanning: true,
  scanIsFullScan: true,
  walletUnresponsive: true,
};

async function open(): Promise<Page> {
  const page = await openPage("start/get-started.html");
  await loadModule(page, "lib/sync/sync-details.tsx", "syncDetails");
  await page.evaluate(
    (sidebar) => {
      document.body.innerHTML = sidebar;
      Object.assign(globalThis, {
        restarts: 0,
        setInterval: (action: () => void) => void (globalThis.tick = action),
        clearInterval: () => void (globalThis.tick = undefined),
      });
      syncDetails.initSyncDetails({
        onRetry: () => {
          restarts++;
          return new Promise((_, reject) => {
            globalThis.finish = () => reject(new Error("The node is away"));
          });
        },
      });
    },
    renderToStaticMarkup(h(Sidebar, { chain: "zano" })),
  );
  return page;
}

const paint = (page: Page, record: SyncRecord, label?: string) =>
  page.evaluate((given, node) => void syncDetails.paintSyncDetails(given, node), record, label);
const textOf = (page: Page, selector: string) =>
  page.$eval(selector, (element) => element.textContent);
const rows = (page: Page) =>
  page.$$eval("#syncDetailsRows dt", (terms) =>
    terms.map((term) => `${term.textContent}: ${term.nextElementSibling!.textContent}`),
  );

test("the sidebar shows the wallet's state, and opens the details", async () => {
  const page = await open();
  await paint(page, { status: "running", isScanning: true, walletHeight: 50, daemonHeight: 200 });
  const look = () =>
    page.evaluate(() => ({
      text: document.getElementById("sidebarStatusText")!.textContent,
      hint: document.getElementById("sidebarStatusText")!.title.length > 0,
      detail: document.getElementById("sidebarSyncDetail")!.textContent,
      dot: document.getElementById("sidebarStatusDot")!.className,
      progress: document.getElementById("sidebarSyncBar")!.style.getPropertyValue("--sync-pct"),
    }));
  const scanning = { text: "Scanning 25%", hint: true, dot: "statusDot warn", progress: "25%" };
  assert.deepEqual(await look(), { ...scanning, detail: "150 blocks to go" });

  await paint(page, { status: "stopped" });
  const offline = { text: "Offline", detail: "Sync details", dot: "statusDot bad" };
  assert.deepEqual(await look(), { ...scanning, ...offline });
});

test("an open panel keeps updating its times, and keeps its node's name", async () => {
  const page = await open();
  await page.click("#sidebarSyncDetail");
  assert.deepEqual(await rows(page), ["No sync information yet.: "]);

  const lastAnswerAt = Date.now();
  await paint(page, { status: "running", lastAnswerAt }, "Seoul");
  await paint(page, { status: "running", lastAnswerAt });
  assert.deepEqual(await rows(page), ["Last response: just now", "Node: Seoul"]);
  await page.evaluate((later) => {
    Date.now = () => later;
    tick!();
  }, lastAnswerAt + 240_000);
  assert.deepEqual(await rows(page), ["Last response: 4 min ago", "Node: Seoul"]);

  await page.keyboard.press("Escape");
  await page.waitForFunction(() => !tick);
});

test("a double click on Retry restarts once, even during a scan, and a failure allows another try", async () => {
  const page = await open();
  const button = () => textOf(page, "#btnSyncRetry:not([hidden])");
  await paint(page, silentScan);
  await page.click("#sidebarSyncDetail");
  for (const restarts of [1, 2]) {
    await page.click("#btnSyncRetry", { count: 2 });
    assert.equal(await button(), "Restarting…");
    assert.equal(await page.evaluate(() => globalThis.restarts), restarts);
    await page.evaluate(() => finish());
    assert.equal(await button(), "Retry sync");
  }
});
