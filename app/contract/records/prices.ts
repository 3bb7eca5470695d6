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

/** The prices that could be fetched, by ticker. */
export type TickerPrices = Record<string, FetchedPrice>;
