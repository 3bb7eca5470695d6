// The user's filters for the history.
import { state } from "../state.js";
import type { HistoryTxModel } from "./tx-model.js";

const normalizedHistorySearch = () => state.historySearch.trim().toLowerCase();

export function historyFiltersActive(): boolean {
  return state.historyAssetFilter !== "all" || normalizedHistorySearch() !== "";
}

export function matchesHistoryFilters({ assetIds, searchText }: HistoryTxModel): boolean {
  const { historyAssetFilter } = state;
  const hasAsset = historyAssetFilter === "all" || assetIds.includes(historyAssetFilter);
  return hasAsset && searchText.includes(normalizedHistorySearch());
}
