import assert from "node:assert/strict";
import { test } from "node:test";
import { h } from "preact";
import { renderToStaticMarkup } from "preact-render-to-string";
import { ScanBanner } from "../../../../app/renderer/lib/sync/scan-banner-markup.js";
import type { SyncRecord } from "../../../../app/renderer/lib/sync/describe-sync.js";
import type * as pageModule from "../../../../app/renderer/lib/sync/scan-banner.js";
import { loadModule, openPage } from "../../../support/renderer.js";

declare const scanBanner: typeof pageModule;

const scan: SyncRecord = { status: "running", isScanning: true, scanIsFullScan: true };
const NEWER_PROGRAM =
  "The wallet program couldn't read what this wallet had saved, so the balance is incomplete until the scan ends. If the wallet was last used with a newer version of Monero, there is a shorter way: close the application, put version 0.18.4 or newer from getmonero.org where README.md says, and copy the wallet's files into the wallet folder again.";

const cases: [SyncRecord, shown: string[] | null][] = [
  [{ ...scan, scanIsFullScan: false }, null],
  [{ ...scan, scanConfident: false }, null],
  [scan, ["Connecting to the network…", "", "is-indeterminate", ""]],
  [
    { ...scan, daemonHeight: 2000 },
    ["Starting scan…", "2,000 blocks to read", "is-indeterminate", ""],
  ],
  [
    { ...scan, daemonHeight: 2000, walletHeight: 500, scanEtaMs: 300_000 },
    ["25% · ~5 min left", "Block 500 of 2,000 · 1,500 to go", "", "25%"],
  ],
  [
    { ...scan, daemonHeight: 2000, walletHeight: 500, walletUnresponsive: true },
    ["Not responding", "Block 500 of 2,000 · 1,500 to go", "is-stale", "25%"],
  ],
  [
    { ...scan, daemonHeight: 2000, mayNeedNewerProgram: true },
    ["Starting scan…", `2,000 blocks to read. ${NEWER_PROGRAM}`, "is-indeterminate", ""],
  ],
  [{ ...scan, status: "stopped" }, null],
];

test("shows the progress of a full scan, and stays hidden otherwise", async () => {
  const page = await openPage("start/get-started.html");
  await page.evaluate(
    (markup) => {
      document.body.innerHTML = markup;
    },
    renderToStaticMarkup(h(ScanBanner, {})),
  );
  await loadModule(page, "lib/sync/scan-banner.ts", "scanBanner");
  for (const [record, expected] of cases) {
    const shown = await page.evaluate((given) => {
      scanBanner.renderScanBanner(given);
      const find = (id: string) => document.getElementById(id)!;
      if (find("scanBanner").dataset.open !== "true") return null;
      const bar = find("scanBannerBar").className.replace("progressBar", "").trim();
      const texts = ["scanBannerStatus", "scanBannerBlocks"].map((id) => find(id).textContent);
      return [...texts, bar, find("scanBannerFill").style.width];
    }, record);
    assert.deepEqual(shown, expected);
  }
});
