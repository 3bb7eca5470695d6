import { initPager, updateHistoryPager } from "../../lib/history/pager.js";
import { initTxNoteDialog } from "../../lib/notes/tx-note-dialog.js";
import { initUnknownSends } from "../../lib/send/unknown-sends.js";
import { $, flashButtonText } from "../../lib/ui/dom.js";
import { runSingleFlight } from "../../lib/ui/single-flight.js";
import { onHistoryCleared } from "../backend/start-stop.js";
import { isUnlocked, onSessionChange, state } from "../state.js";
import { refreshBalance } from "../wallet/balances/refresh.js";
import { refreshHistory } from "./refresh.js";
import { redrawHistory, renderHistoryModels, showRefreshing } from "./rows.js";

const SEARCH_PAUSE_MS = 220;
/** An impatient user must not give a busy wallet program even more work. */
const REFRESH_PAUSE_MS = 60_000;

let lastRefreshAt = -Infinity;

/** After a failure the list stays as it is, and the periodic refresh tries again. */
const showPage = (page: number) => void refreshHistory(page).catch(() => {});

export function initHistory(): void {
  initTxNoteDialog(onSessionChange);
  initUnknownSends({ state, session: { isUnlocked, onSessionChange } });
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
  // What the user searched for in one wallet must not show in the next.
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
    // Brings back the rows that couldn't be reloaded.
    redrawHistory();
    outcome = results.every(({ status }) => status === "fulfilled") ? "Refreshed!" : "Failed";
  };
  await runSingleFlight("refresh-history", refresh, { buttonId, pendingLabel: "Refreshing…" });
  flashButtonText($(buttonId), outcome);
}
