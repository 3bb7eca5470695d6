// Loads the page of the history that the user is looking at.
import { updateHistoryPager } from "../../lib/history/pager.js";
import { currentRun, isWalletUnread } from "../backend/program-state.js";
import { HISTORY_PAGE_SIZE } from "../constants.js";
import { state, currentSession } from "../state.js";
import { historyFiltersActive, matchesHistoryFilters } from "./filters.js";
import { settleLostPayments } from "./lost-payments.js";
import { addMissingPayments } from "./missing-payments.js";
import { listNamedAssets } from "./named-assets.js";
import {
  fetchRecentTxs,
  getNextOffset,
  SEARCH_BATCH_SIZE,
  type BatchOptions,
} from "./recent-txs.js";
import { renderHistoryModels, showNewSearch } from "./rows.js";
import { processHistorySideEffects } from "./side-effects.js";
import type { RecentTxs } from "./transfer.js";
import { buildHistoryTxModel, type HistoryTxModel } from "./tx-model.js";

/** The offset of each page among all transfers, as far as known, and the offset where they end. */
let pages = { offsets: [0], end: Infinity };

/** The number of the latest search, which replaces earlier ones. */
let latestSearch = 0;
let isSearching = false;
/** Whether the list shows everything that the page asks for. */
let isComplete = () => false;

/** Shows a page of the history, counted from 0. Throws if the wallet program doesn't answer. */
export async function refreshHistory(page = state.historyPage): Promise<void> {
  state.historyPage = page;
  const refresh = historyFiltersActive() ? refreshFilteredHistory : refreshPlainHistory;
  const [isAsked, isSameRun] = [watchRequest(), currentRun()];
  // Until the wallet has been read, the program lists a part, or old transfers as if they were in no block yet.
  await refresh(page, () => isAsked() && isSameRun() && !isWalletUnread());
}

/** The periodic refresh. It repeats a search only if a failure cut it short. */
export async function refreshHistoryAuto(): Promise<void> {
  const isNewestPage = state.historyPage === 0 && !historyFiltersActive();
  if (isNewestPage) return refreshHistory();
  // Only the newest transfers show income and lost payments, whichever rows the user is looking at.
  const isCurrent = currentSession();
  const answer = await readTransfers({ offset: 0, withHeight: true });
  if (!isCurrent()) return;
  processHistorySideEffects(answer, answer.transfers ?? []);
  if (!historyFiltersActive()) return refreshHistory();
  // The periodic refresh doesn't wait for a search, which can take many calls.
  if (!isSearching && !isComplete()) void refreshHistory().catch(() => {});
}

async function refreshFilteredHistory(page: number, isWanted: () => boolean): Promise<void> {
  const search = ++latestSearch;
  isSearching = true;
  try {
    await searchHistory(page, () => search === latestSearch && isWanted());
  } finally {
    if (search === latestSearch) isSearching = false;
  }
}

/**
 * The wallet program can't search, so this reads until the page is full or the oldest transfer is reached.
 * Matches show up as they are found.
 */
async function searchHistory(page: number, isWanted: () => boolean): Promise<void> {
  const start = page * HISTORY_PAGE_SIZE;
  const end = start + HISTORY_PAGE_SIZE;
  // When a search is repeated, the rows stay while they are read again.
  const isRepeated = isComplete();
  if (!isRepeated) showNewSearch();
  const matches: HistoryTxModel[] = [];
  const keys = new Set<string>();
  let offset = 0;
  for (;;) {
    const withHeight = offset === 0 && (page === 0 || !state.walletHeight);
    const answer = await readTransfers({ offset, withHeight, count: SEARCH_BATCH_SIZE });
    if (!isWanted()) return;
    const { transfers = [], total_transfers = Infinity } = answer;
    if (offset === 0) processHistorySideEffects(answer, transfers);
    const models = transfers.map((transfer) => buildHistoryTxModel(transfer, answer));
    // A transfer that arrives meanwhile shifts the others, so a batch can repeat the end of the last one.
    const news = models.filter(({ key }) => !keys.has(key));
    matches.push(...news.filter(matchesHistoryFilters));
    for (const { key } of news) keys.add(key);
    offset = getNextOffset(answer, offset, SEARCH_BATCH_SIZE);
    // One match more than the page holds shows that another page follows.
    if (!news.length || offset >= total_transfers || matches.length > end) break;
    const hasNews = page === 0 || matches.length > start;
    if (hasNews && !isRepeated) showMatches(matches, page, { isSearching: true });
  }
  const lastPage = Math.max(0, Math.ceil(matches.length / HISTORY_PAGE_SIZE) - 1);
  showMatches(matches, Math.min(page, lastPage));
  isComplete = watchRequest();
}

function showMatches(
  matches: HistoryTxModel[],
  page: number,
  progress?: { isSearching: boolean },
): void {
  const start = page * HISTORY_PAGE_SIZE;
  const end = start + HISTORY_PAGE_SIZE;
  state.historyPage = page;
  renderHistoryModels(matches.slice(start, end), progress);
  updateHistoryPager(page, matches.length > end);
}

/** Shows the last page if the requested one is beyond it. */
async function refreshPlainHistory(page: number, isWanted: () => boolean): Promise<void> {
  if (page === 0) pages = { offsets: [0], end: Infinity };
  const known = pages;
  const withHeight = page === 0 || !state.walletHeight;
  // Usually a single step: only a jump of two pages or more has to find the pages in between.
  let step = Math.min(page, known.offsets.length - 1);
  for (;;) {
    const offset = known.offsets[step]!;
    const answer = await readTransfers({ offset, withHeight });
    if (!isWanted()) return;
    const { transfers = [], total_transfers } = answer;
    if (!transfers.length && step > 0) {
      // All remaining transfers are hidden.
      known.end = offset;
      known.offsets.length = step;
      step -= 1;
      continue;
    }

    const nextOffset = getNextOffset(answer, offset);
    // Unconfirmed transfers are extra: the total and the offset don't count them.
    const left = (total_transfers ?? Infinity) - nextOffset;
    const hasNext = transfers.length >= HISTORY_PAGE_SIZE && left > 0 && nextOffset < known.end;
    if (hasNext) known.offsets[step + 1] = nextOffset;
    if (hasNext && step < page) {
      step += 1;
      continue;
    }

    // The total counts hidden transfers too, so it says nothing once some have been skipped.
    const isTotalExact = hasNext && nextOffset <= (step + 1) * HISTORY_PAGE_SIZE;
    const pageCount =
      isTotalExact && left < Infinity ? step + 1 + Math.ceil(left / HISTORY_PAGE_SIZE) : undefined;
    state.historyPage = step;
    processHistorySideEffects(answer, transfers, step === 0);
    const models = transfers.map((transfer) => buildHistoryTxModel(transfer, answer));
    renderHistoryModels(models, { isHiding: Boolean(total_transfers) });
    isComplete = watchRequest();
    return updateHistoryPager(step, hasNext, pageCount);
  }
}

/** Recovers lost payments and lists new assets first, because the rows show both. */
async function readTransfers(options: BatchOptions): Promise<RecentTxs> {
  const isCurrent = currentSession();
  let answer = await fetchRecentTxs(options);
  const isNewest = options.offset === 0;
  if (isCurrent() && isNewest) answer = await addMissingPayments(answer);
  if (isCurrent() && isNewest) await settleLostPayments(answer);
  if (isCurrent()) await listNamedAssets(answer);
  return answer;
}

/** Returns a function that tells whether the page still asks for the same as now. */
function watchRequest(): () => boolean {
  const isCurrent = currentSession();
  const describe = () =>
    [state.historyPage, state.hideMiningTxs, state.historyAssetFilter, state.historySearch].join();
  const wanted = describe();
  return () => isCurrent() && describe() === wanted;
}
