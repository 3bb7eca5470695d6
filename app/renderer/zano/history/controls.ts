import { initPager, updateHistoryPager } from "../../lib/history/pager.js";
import { initTxNoteDialog } from "../../lib/notes/tx-note-dialog.js";
import { $, flashButtonText } from "../../lib/ui/dom.js";
import { runSingleFlight } from "../../lib/ui/single-flight.js";
import { onHistoryCleared } from "../backend/start-stop.js";
import { onSessionChange, state } from "../state.js";
import { refreshBalance } from "../wallet/balances/refresh.js";
import { refreshHistory } from "./refresh.js";
import { redrawHistory, renderHistoryModels, showRefreshing } from "./rows.js";

const SEARCH_PAUSE_MS = 220;
/** A wallet program that is busy gets no more work from an impatient user. */
const REFRESH_PAUSE_MS = 60_000;

let lastRefreshAt = -Infinity;

/** A failure leaves the list as it is, and the periodic refresh tries again. */
const showPage = (page: number) => void refreshHistory(page).catch(() => {});

export function initHistory(): void {
  initTxNoteDialog(onSessionChange);
  initPager({ getPage: () => state.historyPage, showPage });
  onHistoryCleared(() => {
    renderHistoryModels([]);
    updateHistoryPager(0, false);
  });
  $("btnRefreshHistory").addEventListener("click", () => void refreshAll());

  const mining = $<HTMLInputElement>("hideMiningToggle");
  mining.addEventListener("change", () => {
    state.hideMiningTxs = mining.checked;
    showPage(0);
  });

  const search = $<HTMLInputElement>("historySearchInput");
  let timer: ReturnType<typeof setTimeout> | undefined;
  search.addEventListener("input", () => {
    clearTimeout(timer);
    timer = setTimeout(() => {
      state.historySearch = search.value;
      showPage(0);
    }, SEARCH_PAUSE_MS);
  });
  // What was looked for in one wallet is nobody's business in the next.
  onSessionChange(() => {
    clearTimeout(timer);
    search.value = "";
    state.historySearch = "";
  });
}

async function refreshAll(): Promise<void> {
  if (performance.now() - lastRefreshAt < REFRESH_PAUSE_MS) return;
  lastRefreshAt = performance.now();
  const buttonId = "btnRefreshHistory";
  let outcome = "";
  const refresh = async () => {
    showRefreshing();
    const results = await Promise.allSettled([refreshBalance(), refreshHistory(0)]);
    // Whatever could not be read anew comes back.
    redrawHistory();
    outcome = results.every(({ status }) => status === "fulfilled") ? "Refreshed!" : "Failed";
  };
  await runSingleFlight("refresh-history", refresh, { buttonId, pendingLabel: "Refreshing…" });
  flashButtonText($(buttonId), outcome);
}
