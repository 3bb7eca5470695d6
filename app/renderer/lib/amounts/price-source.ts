// Fetches dollar prices from the public source.
import { COINGECKO_URL } from "../../../contract/build-settings.js";
import { fetchWhole } from "../../../contract/fetch-whole.js";
import { type Price, readPrice } from "./known-price.js";

const REQUEST_TIMEOUT_MS = 8000;

/** Returns the prices that the source has, keyed by the names used in the request. */
export async function fetchPrices(
  path: string,
  parameters: Record<string, string>,
): Promise<Record<string, Price>> {
  const query = new URLSearchParams({ ...parameters, vs_currencies: "usd" });
  const address = `${COINGECKO_URL}/api/v3/simple/${path}?${query}`;
  const response = await fetchWhole(address, { timeoutMs: REQUEST_TIMEOUT_MS });
  if (!response.ok) throw new Error(`HTTP ${response.status}`);
  const answer = Object.entries(Object((await response.json()) as unknown) as object);
  const fetchedAt = Date.now();
  return Object.fromEntries(
    answer.flatMap(([name, value]) => {
      const price = readPrice(value);
      return price ? [[name, { usd: price.usd, fetchedAt }]] : [];
    }),
  );
}
