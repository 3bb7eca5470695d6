// The user's filters for the history.
import { state } from "../state.js";
import { toSearchText, type HistoryTxModel } from "./tx-model.js";

/** Amounts are searched without the sign that their rows show. */
const normalizedHistorySearch = () =>
  toSearchText([state.historySearch]).replace(/^[+−-](?=\d)/, "");

export function historyFiltersActive(): boolean {
  return state.historyAssetFilter !== "all" || normalizedHistorySearch() !== "";
}

export function matchesHistoryFilters({ assetIds, searchText }: HistoryTxModel): boolean {
  const { historyAssetFilter } = state;
  const hasAsset = historyAssetFilter === "all" || assetIds.includes(historyAssetFilter);
  return hasAsset && searchText.includes(normalizedHistorySearch());
}
