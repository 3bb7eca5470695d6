// The dollar prices of tokens. The source accepts all tokens that it has names for in one request, but
// others only one by one, and it refuses callers that ask too often.
import type { EthereumToken } from "../../contract/records/ethereum.js";
import {
  getRecentUsd,
  getTodaysUsd,
  isToBeRenewed,
  isYounger,
  type KnownPrice,
  readPrice,
  takeAnswer,
} from "../lib/amounts/known-price.js";
import { fetchPrices } from "../lib/amounts/price-source.js";
import { createListeners } from "../lib/listeners.js";
import { createLogger } from "../lib/logger.js";
import { readItem, writeItem } from "../lib/page/page-storage.js";

type PricedToken = Pick<EthereumToken, "address" | "coingeckoId">;

/** How long to wait before asking again for a token without a price. */
const TOKEN_RETRY_COOLDOWN_MS = 2 * 60_000;
const TOKEN_REQUEST_GAP_MS = 400;

const log = createLogger("prices");

export function createTokenPrices(storageKey: string) {
  const listeners = createListeners("token prices");
  /** Both maps are keyed by lower-case contract address. */
  const prices = readStored(storageKey);
  const askedAt = new Map<string, number>();
  let isLoading = false;

  const keyOf = ({ address }: PricedToken) => address.toLowerCase();

  /** Never throws. Calls during a running one do nothing. */
  async function load(tokens: readonly PricedToken[]): Promise<void> {
    if (isLoading) return;
    isLoading = true;
    const due = tokens.filter(isDue);
    const named = due.filter(({ coingeckoId }) => coingeckoId);
    const others = due.filter(({ coingeckoId }) => !coingeckoId);
    if (named.length) {
      const ids = named.map(({ coingeckoId }) => coingeckoId).join(",");
      await renew(named, "price", { ids }, ({ coingeckoId }) => coingeckoId!);
    }
    for (const [index, token] of others.entries()) {
      if (index) await new Promise((done) => setTimeout(done, TOKEN_REQUEST_GAP_MS));
      const contract = { contract_addresses: keyOf(token) };
      await renew([token], "token_price/ethereum", contract, keyOf);
    }
    isLoading = false;
  }

  function isDue(token: PricedToken): boolean {
    const price = prices.get(keyOf(token));
    const wasAsked = isYounger(askedAt.get(keyOf(token)) ?? 0, TOKEN_RETRY_COOLDOWN_MS);
    return !wasAsked && (!price || isToBeRenewed(price));
  }

  async function renew(
    tokens: readonly PricedToken[],
    path: string,
    parameters: Record<string, string>,
    nameOf: (token: PricedToken) => string,
  ): Promise<void> {
    for (const token of tokens) askedAt.set(keyOf(token), Date.now());
    try {
      const answer = await fetchPrices(path, parameters);
      for (const token of tokens) {
        const key = keyOf(token);
        const price = answer.get(nameOf(token));
        const known = prices.get(key);
        if (price) prices.set(key, takeAnswer(known, price));
        // The token is no longer traded. If it ever is again, its last price is still there for comparison.
        else if (known) prices.set(key, { usd: known.usd, fetchedAt: 0 });
      }
    } catch (error) {
      return log.warn("no new token prices:", error);
    }
    writeItem(storageKey, JSON.stringify(Object.fromEntries(prices)));
    listeners.tell();
  }

  return {
    /** For showing what an amount is worth. Null if today's price isn't known. */
    getPriceUsd: (token: PricedToken) => getTodaysUsd(prices.get(keyOf(token))),
    /** For turning dollars into a payment. */
    getRecentPriceUsd: (token: PricedToken) => getRecentUsd(prices.get(keyOf(token))),
    isPriceDoubted: (token: PricedToken) => Boolean(prices.get(keyOf(token))?.doubted),
    load,
    /** Called whenever prices have changed. */
    onChange: listeners.add,
  };
}

/** Earlier versions stored each price as a plain number. */
function readStored(storageKey: string): Map<string, KnownPrice> {
  try {
    const stored = Object.entries(Object(JSON.parse(readItem(storageKey))) as object);
    return new Map(
      stored.flatMap(([address, value]: [string, unknown]) => {
        const price = readPrice(typeof value === "number" ? { usd: value } : value);
        return price ? [[address.toLowerCase(), price]] : [];
      }),
    );
  } catch {
    return new Map();
  }
}
