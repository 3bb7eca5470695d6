// Market prices that a page can't fetch itself: one source refuses its requests, and the Zano page may only reach
// the explorer. The pages keep the prices, and decide when to ask again.
import { COINGECKO_URL, MEXC_URL, ZANO_EXPLORER_URL } from "../contract/build-settings.js";
import { fetchWhole } from "../contract/fetch-whole.js";
import type { FetchedPrice, PriceSnapshot, TickerPrices } from "../contract/records/prices.js";
import { ZANO_ASSET_ID } from "../contract/zano-assets.js";

const MINUTE_MS = 60_000;
const REQUEST_TIMEOUT_MS = 8000;
/** A source that refused is left alone for this long. */
const BACKOFF_MS = 15 * MINUTE_MS;
/**
 * Statuses that start the 15-minute pause. They are given for each source separately, since 451
 * counts as a refusal only here.
 */
const MEXC_BACKOFF_STATUSES = [403, 429, 451];
const COINGECKO_BACKOFF_STATUSES = [403, 429];
const TICKER_FAILURE_COOLDOWN_MS = MINUTE_MS;

/** The coins of the swap forms. Pages can't request the price of any other. */
export const TICKER_TO_COINGECKO_ID: ReadonlyMap<string, string> = new Map([
  ["BTC", "bitcoin"],
  ["ETH", "ethereum"],
  ["XMR", "monero"],
  ["ZANO", "zano"],
  ["USDT", "tether"],
  ["USDC", "usd-coin"],
  ["DAI", "dai"],
  ["SOL", "solana"],
  ["LTC", "litecoin"],
  ["BCH", "bitcoin-cash"],
  ["DOGE", "dogecoin"],
  ["TRX", "tron"],
  ["TON", "the-open-network"],
  ["XRP", "ripple"],
  ["ADA", "cardano"],
  ["BNB", "binancecoin"],
  ["DOT", "polkadot"],
  ["AVAX", "avalanche-2"],
  ["MATIC", "matic-network"],
  ["ATOM", "cosmos"],
  ["NEAR", "near"],
  ["DASH", "dash"],
  ["ZEC", "zcash"],
]);

export interface PriceFeedOptions {
  fetchImpl?: typeof fetch;
  /** The clock, in epoch milliseconds. */
  now?: () => number;
  timeoutMs?: number;
}

/**
 * Carries the status, so that a backoff can tell a refusal from a timeout or an unreadable answer.
 */
class RefusedError extends Error {
  constructor(readonly status: number) {
    super(`Price provider returned HTTP ${status}`);
  }
}

type GetJson = <Answer>(url: string, query: Record<string, string>) => Promise<Answer>;

/**
 * One feed serves the whole process, so its callers share the pauses and the running request. The
 * call runs while the module loads, so the constants it reads, such as the timeout and the status
 * lists, must stay above this line.
 */
export const { fetchZanoPrice, fetchTickerPrices, fetchMarketPrice } = createPriceFeed();

/** No function of a feed ever throws: without an answer there is no price. */
export function createPriceFeed({
  fetchImpl,
  now = Date.now,
  timeoutMs = REQUEST_TIMEOUT_MS,
}: PriceFeedOptions = {}) {
  const getJson: GetJson = async <Answer>(url: string, query: Record<string, string>) => {
    const address = `${url}?${new URLSearchParams(query).toString()}`;
    const response = await fetchWhole(address, { timeoutMs, fetchImpl });
    if (!response.ok) throw new RefusedError(response.status);
    // A cast checks nothing, so the callers declare the fields as unknown and test each one they
    // use.
    return (await response.json()) as Answer;
  };
  // Shared by both functions below: a refusal met by one also keeps the other away from this
  // source.
  const askMexc = createMexc(getJson);
  return {
    fetchZanoPrice: createZanoPrice(getJson, askMexc, now),
    fetchTickerPrices: createTickerPrices(getJson, now),
    /** A second source for the price of a coin in the swap forms; null without an answer. */
    fetchMarketPrice: async (ticker: string): Promise<FetchedPrice | null> => {
      // Taken before the request, so a slow answer never makes a price look newer than it is.
      const at = now();
      const answer = TICKER_TO_COINGECKO_ID.has(ticker) ? await askMexc(ticker, at) : null;
      return answer && { usd: answer.usd, fetchedAt: at };
    },
  };
}

interface MarketAnswer {
  usd: number;
  /** Over 24 hours. */
  changeRatio: number | null;
}

type AskMexc = (ticker: string, at: number) => Promise<MarketAnswer | null>;

function createMexc(getJson: GetJson): AskMexc {
  // Without a cooldown for other failures, a timeout or a 500 sets no pause, and the next call
  // asks again.
  const backoff = createBackoff(MEXC_BACKOFF_STATUSES);

  return async function askMexc(ticker, at) {
    if (backoff.isActive(at)) return null;
    try {
      const url = `${MEXC_URL}/api/v3/ticker/24hr`;
      const symbol = `${ticker}USDT`;
      const answer = await getJson<Record<string, unknown>>(url, { symbol });
      const usd = readPrice(answer.lastPrice);
      if (answer.symbol !== symbol || usd === null) return null;
      // A missing change doesn't spoil the price here; the caller decides whether it can do
      // without.
      return { usd, changeRatio: readNumber(answer.priceChangePercent) };
    } catch (error) {
      backoff.note(error, at);
      return null;
    }
  };
}

function createZanoPrice(getJson: GetJson, askMexc: AskMexc, now: () => number) {
  // Calls made while a request is under way get the same promise. It is dropped once settled, so
  // no price is kept here.
  let running: Promise<PriceSnapshot | null> | undefined;

  async function askMarket(at: number): Promise<PriceSnapshot | null> {
    const answer = await askMexc("ZANO", at);
    // Without the change, the market's price is given up and the explorer is asked instead.
    if (!answer || answer.changeRatio === null) return null;
    // From a ratio to a percentage, with floating-point noise rounded off: 0.07 * 100 gives
    // 7.000000000000001, which becomes 7.
    const changePct24 = Number((answer.changeRatio * 100).toFixed(8));
    return { usd: answer.usd, changePct24, source: "mexc", quoteCurrency: "USDT", fetchedAt: at };
  }

  async function askExplorer(at: number): Promise<PriceSnapshot | null> {
    interface ExplorerAnswer {
      success?: unknown;
      data?: { name?: unknown; usd?: unknown; usd_24h_change?: unknown };
    }
    try {
      const url = `${ZANO_EXPLORER_URL}/api/price`;
      const { success, data } = await getJson<ExplorerAnswer>(url, { asset_id: ZANO_ASSET_ID });
      const usd = readPrice(data?.usd);
      if (success !== true || data?.name !== "Zano" || usd === null) return null;
      // May be null: as the last source, the explorer's price counts even without a change.
      const changePct24 = readNumber(data.usd_24h_change);
      return { usd, changePct24, source: "explorer", quoteCurrency: "USD", fetchedAt: at };
    } catch {
      return null;
    }
  }

  async function ask(): Promise<PriceSnapshot | null> {
    const at = now();
    return (await askMarket(at)) ?? askExplorer(at);
  }

  return function fetchZanoPrice(): Promise<PriceSnapshot | null> {
    running ??= ask().finally(() => {
      running = undefined;
    });
    return running;
  };
}

/** Remembers how long to leave a source alone after a failure: longer if it refused with one of these statuses. */
function createBackoff(statuses: number[], failureCooldownMs = 0) {
  // Epoch milliseconds; 0 means no pause.
  let until = 0;
  return {
    isActive(at: number): boolean {
      // More time left than the longest pause means that the clock was set back.
      if (until - at > BACKOFF_MS) until = 0;
      return at < until;
    },
    note(error: unknown, at: number): void {
      const isRefusal = error instanceof RefusedError && statuses.includes(error.status);
      // The pause counts from the start of the request, and a later failure can't shorten it.
      // After a refusal at 0, `until` is 900,000; a timeout of a request begun at 1,000 would give
      // 61,000, so 900,000 stays.
      until = Math.max(until, at + (isRefusal ? BACKOFF_MS : failureCooldownMs));
    },
  };
}

function readPrice(value: unknown): number | null {
  const price = readNumber(value);
  return price !== null && price > 0 ? price : null;
}

function readNumber(value: unknown): number | null {
  // `Number` turns blank strings, null and false into 0, which would pass for a real value, so
  // only numbers and non-blank strings go on.
  if (typeof value !== "number" && (typeof value !== "string" || !value.trim())) return null;
  return Number.isFinite(Number(value)) ? Number(value) : null;
}

function createTickerPrices(getJson: GetJson, now: () => number) {
  const backoff = createBackoff(COINGECKO_BACKOFF_STATUSES, TICKER_FAILURE_COOLDOWN_MS);

  return async function fetchTickerPrices(tickers: readonly string[]): Promise<TickerPrices> {
    // Going through the map drops unknown tickers and duplicates.
    const wanted = [...TICKER_TO_COINGECKO_ID].filter(([ticker]) => tickers.includes(ticker));
    const at = now();
    if (!wanted.length || backoff.isActive(at)) return {};
    try {
      const url = `${COINGECKO_URL}/api/v3/simple/price`;
      const query = { ids: wanted.map(([, id]) => id).join(","), vs_currencies: "usd" };
      const answer = await getJson<Record<string, { usd?: unknown } | undefined>>(url, query);
      // A coin without a usable price is left out, and the others still count.
      const prices = wanted.flatMap(([ticker, id]) => {
        const usd = readPrice(answer[id]?.usd);
        return usd === null ? [] : [[ticker, { usd, fetchedAt: at }] as const];
      });
      // Thrown to reach the catch below, so that an answer without a single usable price also
      // starts the one-minute pause.
      if (!prices.length) throw new Error("no prices");
      return Object.fromEntries(prices);
    } catch (error) {
      backoff.note(error, at);
      return {};
    }
  };
}
