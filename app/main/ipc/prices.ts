import { handle } from "../handle.js";
import { fetchMarketPrice, fetchTickerPrices, fetchZanoPrice } from "../price-feed.js";

const PRICE_TICKER_RE = /^[a-z0-9]{2,10}$/i;
const MAX_TICKERS = 40;

handle("price:zano", fetchZanoPrice);
handle("price:tickers", (tickers) => fetchTickerPrices(cleanTickers(tickers)));
handle("price:market", fetchMarketPrice);

function cleanTickers(tickers: unknown): string[] {
  if (!Array.isArray(tickers)) return [];
  return tickers
    .filter((ticker) => typeof ticker === "string" && PRICE_TICKER_RE.test(ticker))
    .slice(0, MAX_TICKERS) as string[];
}
