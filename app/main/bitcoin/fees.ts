// The fee rates that a public explorer recommends. It learns nothing about the wallet.
import { BITCOIN_EXPLORER_URL } from "../../contract/build-settings.js";
import { fetchWhole } from "../../contract/fetch-whole.js";
import type { BitcoinNetwork, FeeTiers } from "../../contract/records/bitcoin.js";

const REQUEST_TIMEOUT_MS = 5000;
const CACHE_TTL_MS = 60_000;
const MIN_RATE_SAT_PER_VB = 1;

/** The explorer's path for each network that it knows. */
const API_BASE: Readonly<Partial<Record<BitcoinNetwork, string>>> = {
  mainnet: "/api",
  testnet: "/testnet/api",
  signet: "/signet/api",
};

export const fetchRecommendedTiers = createFeeSource();

/** The source throws if there is no usable answer. Callers can ask the wallet's own server. */
export function createFeeSource({
  fetchImpl,
  now = Date.now,
}: { fetchImpl?: typeof fetch; now?: () => number } = {}) {
  const cache = new Map<BitcoinNetwork, { tiers: FeeTiers; at: number }>();

  return async function fetchRecommendedTiers({
    network,
  }: {
    network: BitcoinNetwork;
  }): Promise<FeeTiers> {
    const base = API_BASE[network];
    if (!base) throw new Error(`The explorer has no fees for ${network}`);
    const cached = cache.get(network);
    const ageMs = cached ? now() - cached.at : Infinity;
    // Negative if the clock has been set back.
    if (cached && ageMs >= 0 && ageMs < CACHE_TTL_MS) return { ...cached.tiers };

    const address = `${BITCOIN_EXPLORER_URL}${base}/v1/fees/recommended`;
    const response = await fetchWhole(address, { timeoutMs: REQUEST_TIMEOUT_MS, fetchImpl });
    if (!response.ok) throw new Error(`The explorer answered HTTP ${response.status}`);
    const tiers = toTiers(await response.json());
    cache.set(network, { tiers, at: now() });
    return { ...tiers };
  };
}

/** A faster tier never costs less than a slower one. */
function toTiers(answer: unknown): FeeTiers {
  const { fastestFee, halfHourFee, hourFee } = (answer ?? {}) as Record<string, unknown>;
  const rates = [hourFee, halfHourFee, fastestFee].map(Number);
  if (!rates.every((rate) => Number.isFinite(rate) && rate >= MIN_RATE_SAT_PER_VB)) {
    throw new Error("The explorer answered no fee rates");
  }
  const [slow, normal, fast] = rates as [number, number, number];
  return { slow, normal: Math.max(slow, normal), fast: Math.max(slow, normal, fast) };
}
