// The dollar prices of ether and tokens.
import type { EthereumToken } from "../../contract/records/ethereum.js";
import { createCoinPrice } from "../lib/amounts/coin-price.js";
import type { Price } from "../lib/amounts/known-price.js";
import { fetchPrices } from "../lib/amounts/price-source.js";
import { createPriceStore } from "../lib/amounts/price-store.js";

type PricedToken = Pick<EthereumToken, "address" | "coingeckoId">;

/** How long to wait before asking again for the same token: the source refuses callers that ask too often. */
const TOKEN_RETRY_COOLDOWN_MS = 2 * 60_000;
const TOKEN_REQUEST_GAP_MS = 400;

const keyOf = ({ address }: PricedToken) => address.toLowerCase();

const ether = createCoinPrice({
  coin: "ethereum",
  ticker: "ETH",
  storageKey: "zuderud_eviduv_ethereum_price",
});
const tokenPrices = createPriceStore<PricedToken>({
  storageKey: "zuderud_eviduv_ethereum_token_prices",
  keyOf,
  ask: fetchTokenPrices,
});

export const {
  getPriceUsd: getEthPriceUsd,
  getRecentPriceUsd: getRecentEthPriceUsd,
  isPriceDoubted: isEthPriceDoubted,
  load: loadEthPrice,
} = ether;

export const {
  getPriceUsd: tokenPriceUsd,
  getRecentPriceUsd: getRecentTokenPriceUsd,
  isPriceDoubted: isTokenPriceDoubted,
} = tokenPrices;

/** The price for hints, where a stablecoin without a price counts as one dollar. */
export function assetPriceUsd(token: EthereumToken): number | null {
  return tokenPriceUsd(token) ?? peggedPriceUsd(token);
}

/** Also null for a stablecoin that may have lost its peg. */
export function peggedPriceUsd(token: EthereumToken): number | null {
  return token.stable && !isTokenPriceDoubted(token) ? 1 : null;
}

/** Called whenever a price has changed. */
export function onPriceChange(listener: () => void): void {
  ether.onChange(listener);
  tokenPrices.onChange(listener);
}

/** Called with each update of the balances, so that their value doesn't stay at the wallet's opening prices. */
export function renewPrices(held: readonly EthereumToken[]): void {
  void ensureTokenPrices(held);
  ether.keepRecent();
}

/**
 * The source accepts all tokens that it has names for in one request, but others only one by one. Never
 * throws.
 */
export async function ensureTokenPrices(tokens: readonly PricedToken[]): Promise<void> {
  const named = tokens.filter(({ coingeckoId }) => coingeckoId);
  const others = tokens.filter(({ coingeckoId }) => !coingeckoId);
  for (const batch of [named, ...others.map((token) => [token])]) {
    await tokenPrices.load(batch, TOKEN_RETRY_COOLDOWN_MS);
  }
}

async function fetchTokenPrices(tokens: PricedToken[]): Promise<Record<string, Price | null>> {
  const nameOf = (token: PricedToken) => token.coingeckoId || keyOf(token);
  const names = tokens.map(nameOf).join(",");
  const isNamed = Boolean(tokens[0]!.coingeckoId);
  if (!isNamed) await new Promise((done) => setTimeout(done, TOKEN_REQUEST_GAP_MS));
  const answer = isNamed
    ? await fetchPrices("price", { ids: names })
    : await fetchPrices("token_price/ethereum", { contract_addresses: names });
  // A token that is missing from the answer is no longer traded.
  return Object.fromEntries(tokens.map((token) => [keyOf(token), answer[nameOf(token)] ?? null]));
}
