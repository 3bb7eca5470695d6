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

/** The old program would save its own cache over a copy that is made while it has the wallet open. */
const NEWER_PROGRAM =
  "The wallet program couldn't read what this wallet had saved, so the balance is incomplete until the scan ends. If the wallet was last used with a newer version of Monero, there is a shorter way: close the application, put version 0.18.4 or newer from getmonero.org where README.md says, and copy the wallet's files into the wallet folder again.";

const count = (value: number) => value.toLocaleString("en-US");

export function renderScanBanner(record: SyncRecord): void {
  const banner = $("scanBanner");
  const isOpen = isFullScan(record);
  banner.dataset.open = String(isOpen);
  // While the card is closed nothing else is updated, so its parts may hold old values until the
  // next full scan repaints them all.
  if (!isOpen) return;

  const sync = describeSync(record);
  const bar = $("scanBannerBar");
  // A stalled scan without a percentage gets only the stale look, because nothing may suggest
  // progress then.
  bar.classList.toggle("is-indeterminate", sync.pct === null && !sync.stale);
  bar.classList.toggle("is-stale", sync.stale);
  const fill = $("scanBannerFill");
  // The empty string removes the inline width, so a percentage from an earlier paint can't linger.
  fill.style.width = sync.pct === null ? "" : `${sync.pct}%`;
  setText($("scanBannerStatus"), describeStatus(sync, record));
  const lines = [
    describeBlocks(sync, record.daemonHeight ?? 0),
    record.mayNeedNewerProgram && NEWER_PROGRAM,
  ];
  setText($("scanBannerBlocks"), lines.filter(Boolean).join(". "));
}

/**
 * Staleness is tested first, so a headline such as "Reconnecting" replaces the percentage even if
 * one is known. Otherwise 42 with an estimate of 300,000 ms gives "42% · ~5 min left".
 */
function describeStatus({ headline, stale, pct }: SyncDescriptor, record: SyncRecord): string {
  if (stale) return headline;
  if (pct !== null) return [`${pct}%`, formatScanEta(record.scanEtaMs)].filter(Boolean).join(" · ");
  return record.daemonHeight ? "Starting scan…" : "Connecting to the network…";
}

/**
 * Height 3,000,000 with 2,400,000 read gives "Block 2,400,000 of 3,000,000 · 600,000 to go". A
 * remainder of zero or null drops the last part.
 */
function describeBlocks({ knownHeight, blocksRemaining }: SyncDescriptor, height: number): string {
  if (!height) return "";
  if (!knownHeight) return `${countBlocks(height)} to read`;
  const left = blocksRemaining ? ` · ${count(blocksRemaining)} to go` : "";
  return `Block ${count(knownHeight)} of ${count(height)}${left}`;
}
