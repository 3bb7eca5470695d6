export interface PriceSnapshot {
  usd: number;
  /** Over 24 hours, in percentage points. */
  changePct24: number | null;
  source: "mexc" | "explorer";
  quoteCurrency: "USDT" | "USD";
  fetchedAt: number;
}

/** Dollar prices by upper-case ticker. */
export interface TickerPrices {
  prices: Record<string, { usd: number; fetchedAt: number }>;
  /** A price is missing, or older than it should be. */
  stale: boolean;
}
