// The sync status in the sidebar, the panel that it opens, and the card of a full scan. They are updated
// together, so that they never show different numbers.
import { render } from "preact";
import { $, find, setText, showLine } from "../ui/dom.js";
import { runSingleFlight } from "../ui/single-flight.js";
import { SummaryRows } from "../ui/summary.js";
import { describeSync, type SyncDescriptor, type SyncRecord } from "./describe-sync.js";
import { renderScanBanner } from "./scan-banner.js";

/** Relative times have to be updated even when nothing new is reported. */
const PANEL_REPAINT_MS = 1000;

let lastRecord: SyncRecord = {};
let lastNodeLabel = "";
let retry: (() => Promise<void>) | undefined;
let panelTimer: ReturnType<typeof setInterval> | undefined;

const isPanelOpen = () => $<HTMLDialogElement>("syncDetailsDialog").open;

export function describeCurrentSync(): SyncDescriptor {
  return describeSync(lastRecord, { nodeLabel: lastNodeLabel });
}

/** Shows what a backend reports, or what the page knows. Without `nodeLabel` the last one is kept. */
export function paintSyncDetails(record?: SyncRecord | null, nodeLabel?: string): SyncDescriptor {
  lastRecord = record ?? {};
  lastNodeLabel = nodeLabel ?? lastNodeLabel;
  const sync = describeCurrentSync();
  paintSidebar(sync);
  if (find("scanBanner")) renderScanBanner(lastRecord);
  if (isPanelOpen()) paintPanel();
  return sync;
}

/** Called once at the start of a page. `onRetry` restarts the backend. */
export function initSyncDetails({ onRetry }: { onRetry?: () => Promise<void> }): void {
  retry = onRetry;
  $("sidebarSyncDetail").addEventListener("click", openPanel);
  $("btnSyncRetry").addEventListener("click", () => void retryNow());
  $("syncDetailsDialog").addEventListener("close", () => clearInterval(panelTimer));
}

function paintSidebar(sync: SyncDescriptor): void {
  const { headline, detail, hint, tone, stale, pct } = sync;
  const status = $("sidebarStatus");
  status.classList.toggle("is-stale", stale);
  status.setAttribute("data-sync-tone", tone);

  // Never empty, because this line is the only way to open the panel.
  const line = $("sidebarSyncDetail");
  setText(line, detail || "Sync details");
  line.classList.toggle("is-warn", stale && tone === "warn");
  line.classList.toggle("is-bad", stale && tone === "bad");

  const text = $("sidebarStatusText");
  setText(text, headline);
  text.setAttribute("title", hint);
  paintDot($("sidebarStatusDot"), sync);
  if (Number.isFinite(pct)) $("sidebarSyncBar").style.setProperty("--sync-pct", `${pct}%`);
}

function paintDot(dot: HTMLElement | null, { tone, stale }: SyncDescriptor): void {
  for (const known of ["ok", "warn", "bad"]) dot?.classList.toggle(known, known === tone);
  dot?.classList.toggle("is-static", stale);
}

function paintPanel(): void {
  const sync = describeCurrentSync();
  paintDot($("syncDetailsDot"), sync);
  setText($("syncDetailsHeadline"), sync.headline);
  const rows = sync.rows.length ? sync.rows : [{ label: "No sync information yet.", value: "" }];
  render(<SummaryRows rows={rows} />, $("syncDetailsRows"));
  showLine("syncDetailsAdvice", sync.advice);
  $("btnSyncRetry").toggleAttribute("hidden", !sync.canRetry || !retry);
}

function openPanel(): void {
  paintPanel();
  $<HTMLDialogElement>("syncDetailsDialog").showModal();
  clearInterval(panelTimer);
  panelTimer = setInterval(paintPanel, PANEL_REPAINT_MS);
}

async function retryNow(): Promise<void> {
  // The backend's next report shows whether it worked.
  await runSingleFlight("sync-retry", async () => retry?.().catch(() => {}), {
    buttonId: "btnSyncRetry",
    pendingLabel: "Restarting…",
  });
}
