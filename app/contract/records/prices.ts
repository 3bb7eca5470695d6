export interface FetchedPrice {
  usd: number;
  /** In epoch milliseconds. */
  fetchedAt: number;
}

export interface PriceSnapshot extends FetchedPrice {
  /** Over 24 hours, in percentage points. */
  changePct24: number | null;
  source: "mexc" | "explorer";
  quoteCurrency: "USDT" | "USD";
}

/** Dollar prices by upper-case ticker. */
export interface TickerPrices {
  prices: Record<string, FetchedPrice>;
  /** A price is missing, or older than it should be. */
  stale: boolean;
}
