import { handle } from "../handle.js";
import { fetchMarketPrice, fetchTickerPrices, fetchZanoPrice } from "../price-feed.js";

handle("price:zano", fetchZanoPrice);
handle("price:tickers", fetchTickerPrices);
handle("price:market", fetchMarketPrice);
