// The History card: the open wallet's transfers, a page at a time.
export { initHistory } from "./controls.js";
export { updateHistoryPager } from "./pager.js";
export { refreshHistory, refreshHistoryAuto } from "./refresh.js";
export { renderHistoryModels } from "./rows.js";
