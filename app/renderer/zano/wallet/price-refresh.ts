// Keeps the prices recent while the page is visible.
import { isYounger } from "../../lib/amounts/known-price.js";
import { PRICE_REFRESH_MS } from "../constants.js";
import { onPriceChange, refreshPrices } from "./asset-price.js";
import { renderHeaderBalance } from "./balances/header.js";

/** Restoring a window fires both focus and visibilitychange; one request is enough. */
const BURST_MS = 1000;

let lastRefreshAt = 0;

export function initPriceRefresh(): void {
  onPriceChange(renderHeaderBalance);
  setInterval(refreshWhileVisible, PRICE_REFRESH_MS);
  addEventListener("focus", refreshWhileVisible);
  document.addEventListener("visibilitychange", refreshWhileVisible);
}

function refreshWhileVisible(): void {
  if (document.hidden || isYounger(lastRefreshAt, BURST_MS)) return;
  lastRefreshAt = Date.now();
  void refreshPrices();
}
