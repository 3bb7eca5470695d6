// The card shown during a scan of the whole chain. A routine catch-up only appears in the sidebar.
import { $, setText } from "../ui/dom.js";
import {
  countBlocks,
  describeSync,
  isFullScan,
  type SyncDescriptor,
  type SyncRecord,
} from "./describe-sync.js";
import { formatScanEta } from "./scan-format.js";

/** Elsewhere the wallet program outlives the application, and saves when its scan is complete. */
export const doesClosingLoseScan = (): boolean => navigator.userAgent.includes("Windows");

const count = (value: number) => value.toLocaleString("en-US");

export function renderScanBanner(record: SyncRecord): void {
  const banner = $("scanBanner");
  const isOpen = isFullScan(record);
  banner.dataset.open = String(isOpen);
  if (!isOpen) return;

  const sync = describeSync(record);
  const bar = $("scanBannerBar");
  bar.classList.toggle("is-indeterminate", sync.pct === null && !sync.stale);
  bar.classList.toggle("is-stale", sync.stale);
  const fill = $("scanBannerFill");
  fill.style.width = sync.pct === null ? "" : `${sync.pct}%`;
  setText($("scanBannerStatus"), describeStatus(sync, record));
  const lines = [describeBlocks(sync, record.daemonHeight ?? 0), describeCost(sync)];
  setText($("scanBannerBlocks"), lines.filter(Boolean).join(". "));
}

function describeStatus({ headline, stale, pct }: SyncDescriptor, record: SyncRecord): string {
  if (stale) return headline;
  if (pct !== null) return [`${pct}%`, formatScanEta(record.scanEtaMs)].filter(Boolean).join(" · ");
  return record.daemonHeight ? "Starting scan…" : "Connecting to the network…";
}

function describeBlocks({ knownHeight, blocksRemaining }: SyncDescriptor, height: number): string {
  if (!height) return "";
  if (!knownHeight) return `${countBlocks(height)} to read`;
  const left = blocksRemaining ? ` · ${count(blocksRemaining)} to go` : "";
  return `Block ${count(knownHeight)} of ${count(height)}${left}`;
}

/** Says so in advance, because the application can't ask once the user closes the window. */
function describeCost({ fragile }: SyncDescriptor): string {
  if (!fragile || !doesClosingLoseScan()) return "";
  return "Closing the application now would start this scan from the beginning.";
}
