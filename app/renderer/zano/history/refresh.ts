// Reads the page of the history that the user looks at.
import { updateHistoryPager } from "../../lib/history/pager.js";
import { HISTORY_PAGE_SIZE } from "../constants.js";
import { state, currentSession } from "../state.js";
import { historyFiltersActive, matchesHistoryFilters } from "./filters.js";
import { fetchRecentTxs, getNextOffset } from "./recent-txs.js";
import { renderHistoryModels } from "./rows.js";
import { noteWalletHeight, processHistorySideEffects } from "./side-effects.js";
import type { RecentTxs, Transfer } from "./transfer.js";
import { buildHistoryTxModel, type HistoryTxModel } from "./tx-model.js";

/** A search reads the transfers in batches: the wallet program can't search. */
const MAX_SEARCH_BATCHES = 50;

/** Where each page begins among all transfers, as far as that is known, and where nothing more follows. */
let pages = { offsets: [0], end: Infinity };

/** Shows a page of the history, counted from 0. Fails when the wallet program doesn't answer. */
export async function refreshHistory(page = state.historyPage): Promise<void> {
  state.historyPage = page;
  const refresh = historyFiltersActive() ? refreshFilteredHistory : refreshPlainHistory;
  await refresh(page, watchRequest());
}

/** The periodic refresh. It doesn't repeat a search, which can take many calls. */
export async function refreshHistoryAuto(): Promise<void> {
  if (!historyFiltersActive()) return refreshHistory();
  const isCurrent = currentSession();
  const answer = await fetchRecentTxs({ offset: 0, withHeight: true });
  if (isCurrent()) processHistorySideEffects(answer, answer.transfers ?? []);
}

async function refreshFilteredHistory(page: number, isWanted: () => boolean): Promise<void> {
  const end = (page + 1) * HISTORY_PAGE_SIZE;
  const read: Transfer[] = [];
  const matches: HistoryTxModel[] = [];
  let answer: RecentTxs = {};
  let hasMore = true;
  let offset = 0;
  // One match more than the page holds tells that another page follows.
  for (let batch = 0; batch < MAX_SEARCH_BATCHES && hasMore && matches.length <= end; batch++) {
    const withHeight = batch === 0 && (page === 0 || !state.walletHeight);
    answer = await fetchRecentTxs({ offset, withHeight });
    if (!isWanted()) return;
    noteWalletHeight(answer);
    const { transfers = [], total_transfers = Infinity } = answer;
    read.push(...transfers);
    const models = transfers.map((transfer) => buildHistoryTxModel(transfer, answer));
    matches.push(...models.filter(matchesHistoryFilters));
    offset = getNextOffset(answer, offset);
    hasMore = transfers.length >= HISTORY_PAGE_SIZE && offset < total_transfers;
  }
  processHistorySideEffects(answer, read);
  const lastPage = Math.max(0, Math.ceil(matches.length / HISTORY_PAGE_SIZE) - 1);
  if (page > lastPage) return showMatches(matches, lastPage, false);
  showMatches(matches, page, matches.length > end || hasMore);
}

function showMatches(matches: HistoryTxModel[], page: number, hasNext: boolean): void {
  const start = page * HISTORY_PAGE_SIZE;
  state.historyPage = page;
  renderHistoryModels(matches.slice(start, start + HISTORY_PAGE_SIZE));
  updateHistoryPager(page, hasNext);
}

/** In place of a page beyond the last one, the last one is shown. */
async function refreshPlainHistory(page: number, isWanted: () => boolean): Promise<void> {
  if (page === 0) pages = { offsets: [0], end: Infinity };
  const known = pages;
  const withHeight = page === 0 || !state.walletHeight;
  // Mostly a single step: only a page that is two further on has one before it that isn't known yet.
  let step = Math.min(page, known.offsets.length - 1);
  for (;;) {
    const offset = known.offsets[step]!;
    const answer = await fetchRecentTxs({ offset, withHeight });
    if (!isWanted()) return;
    const { transfers = [], total_transfers } = answer;
    if (!transfers.length && step > 0) {
      // All that was left is hidden.
      known.end = offset;
      known.offsets.length = step;
      step -= 1;
      continue;
    }

    const nextOffset = getNextOffset(answer, offset);
    // Unconfirmed transfers come beside those that the total and the offset count.
    const left = (total_transfers ?? Infinity) - nextOffset;
    const hasNext = transfers.length >= HISTORY_PAGE_SIZE && left > 0 && nextOffset < known.end;
    if (hasNext) known.offsets[step + 1] = nextOffset;
    if (hasNext && step < page) {
      step += 1;
      continue;
    }

    // The total counts hidden transfers too, so it says nothing once some have been skipped.
    const isComplete = hasNext && nextOffset <= (step + 1) * HISTORY_PAGE_SIZE;
    const pageCount =
      isComplete && left < Infinity ? step + 1 + Math.ceil(left / HISTORY_PAGE_SIZE) : undefined;
    state.historyPage = step;
    processHistorySideEffects(answer, transfers, step === 0);
    renderHistoryModels(transfers.map((transfer) => buildHistoryTxModel(transfer, answer)));
    return updateHistoryPager(step, hasNext, pageCount);
  }
}

/** Answers whether the page still asks for what it asks for now. */
function watchRequest(): () => boolean {
  const isCurrent = currentSession();
  const describe = () =>
    [state.historyPage, state.hideMiningTxs, state.historyAssetFilter, state.historySearch].join();
  const wanted = describe();
  return () => isCurrent() && describe() === wanted;
}
