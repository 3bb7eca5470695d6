// Refreshes the prices on the page.
import { createLogger } from "../../lib/logger.js";
import { PRICE_REFRESH_MS } from "../constants.js";
import { state } from "../state.js";
import { renderHeaderBalance } from "./balances/header.js";
import { fetchInitialPrices, refreshZanoPrice, type PriceMap } from "./prices.js";

const PRICE_UPDATED_EVENT = "zuderud-eviduv:prices-updated";
/** Restoring a window fires both focus and visibilitychange; one request is enough. */
const BURST_MS = 1000;

const log = createLogger("prices");
let lastRefreshAt = 0;

/** Never throws. */
export async function loadPricesAndRender(): Promise<void> {
  applyPrices(await fetchInitialPrices().catch(() => null));
}

export function initZanoPriceRefresh(): void {
  const refresh = () => void refreshWhileVisible();
  setInterval(refresh, PRICE_REFRESH_MS);
  addEventListener("focus", refresh);
  document.addEventListener("visibilitychange", refresh);
}

function applyPrices(prices: PriceMap | null): void {
  if (prices) state.usdPrices = { ...state.usdPrices, ...prices };
  renderHeaderBalance();
  if (prices) document.dispatchEvent(new Event(PRICE_UPDATED_EVENT));
}

async function refreshWhileVisible(): Promise<void> {
  if (document.hidden || Date.now() - lastRefreshAt < BURST_MS) return;
  lastRefreshAt = Date.now();
  try {
    const prices = await refreshZanoPrice();
    if (prices) applyPrices(prices);
  } catch (error) {
    log.debug("ZANO price refresh failed:", error);
  }
}
