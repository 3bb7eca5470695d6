// What qUSD can be paid out as. The bridge adds tokens at any time, so its own list counts. A short built-in
// one stands in until that has loaded.
import { STABLECOIN_BRIDGE_PAGE_URL } from "../../../../contract/build-settings.js";
import type { PayoutAsset } from "../../../../contract/records/swap.js";
import { createCachedAnswer } from "../../cached-answer.js";
import { asCode, asRecord, asText, num } from "../../read-values.js";
import { LOGO_PATH } from "../logos.js";
import { type AskBridge, envelopePayload } from "../transport.js";

const REGISTRY_TTL_MS = 15 * 60_000;
const REGISTRY_RETRY_MS = 60_000;
const REGISTRY_TIMEOUT_MS = 15_000;

const MAX_SYMBOL_CHARS = 12;
const NATIVE_ETH_ADDRESS = `0x${"0".repeat(40)}`;

export interface PayoutTarget {
  /** As the bridge spells it. */
  symbol: string;
  name: string;
  /** The token's contract; zeros for native ETH. */
  address: string;
  decimals: number;
  chain: "ETHEREUM" | "TRON";
  label: "Ethereum" | "ERC20" | "TRC20";
  /** The fee of the token's Uniswap pool, in millionths; 0 without a pool. */
  poolFee: number;
  /** The fee of a second pool on the way, in millionths; 0 without one. */
  viaPoolFee: number;
  /** A path on the bridge's web page, or "". */
  logo: string;
}

/** Keyed by coin and network, such as "USDC/ETH", in the order in which they are offered. */
export type PayoutTargets = ReadonlyMap<string, PayoutTarget>;

const erc20 = {
  decimals: 18,
  chain: "ETHEREUM",
  label: "ERC20",
  poolFee: 0,
  viaPoolFee: 0,
  logo: "",
} as const;

/** The vault pays out DAI without a pool, whether the bridge lists it or not. */
const DAI: PayoutTarget = {
  ...erc20,
  symbol: "DAI",
  name: "Dai",
  address: "0x6B175474E89094C44Da98b954EedeAC495271d0F",
};

const TRON_USDT: PayoutTarget = {
  symbol: "USDT",
  name: "Tether USD",
  address: "TR7NHqjeKQxGTCi8q8ZY4pL8otSzgjLj6t",
  decimals: 6,
  chain: "TRON",
  label: "TRC20",
  poolFee: 0,
  viaPoolFee: 0,
  logo: "/img/tether-usdt-logo.svg",
};

const FALLBACK_ETH_TARGETS: PayoutTarget[] = [
  {
    ...erc20,
    symbol: "USDC",
    name: "USD Coin",
    address: "0xA0b86991c6218b36c1d19D4a2e9Eb0cE3606eB48",
    decimals: 6,
    logo: "/img/usd-coin-usdc-logo.svg",
  },
  {
    ...erc20,
    symbol: "USDT",
    name: "Tether USD",
    address: "0xdAC17F958D2ee523a2206206994597C13D831ec7",
    decimals: 6,
    poolFee: 100,
    logo: "/img/tether-usdt-logo.svg",
  },
  {
    ...erc20,
    symbol: "ETH",
    name: "Ether (native)",
    address: NATIVE_ETH_ADDRESS,
    label: "Ethereum",
    poolFee: 500,
    logo: "/img/ethereum-eth-logo-diamond-purple.svg",
  },
];

export function createPayoutRegistry(ask: AskBridge, now?: () => number) {
  let lastTargets: PayoutTargets | null = null;

  async function fetchTargets(): Promise<PayoutTargets> {
    const answer = await ask("/withdrawal-tokens", { timeoutMs: REGISTRY_TIMEOUT_MS });
    const { payload } = envelopePayload(answer, "withdrawal-tokens");
    const rows: unknown[] = Array.isArray(payload) ? payload : [];
    const targets = rows.flatMap((row) => normalizeWithdrawalToken(row) ?? []);
    if (targets.length === 0) throw new Error("DazodadOrozur returned an empty payout list");
    return buildRegistry(targets);
  }

  const registry = createCachedAnswer(async () => {
    try {
      lastTargets = await fetchTargets();
      return { value: lastTargets, lifeMs: REGISTRY_TTL_MS };
    } catch {
      const value = lastTargets ?? buildRegistry(FALLBACK_ETH_TARGETS);
      return { value, lifeMs: REGISTRY_RETRY_MS };
    }
  }, now);

  return {
    /** Never rejects: while the bridge is unreachable, its last list or the built-in one stands in. */
    payoutTargets: () => registry.get(),
    /** The assets for the pages' pickers. */
    async payoutAssets(): Promise<(PayoutAsset & { logo: string })[]> {
      const targets = await registry.get();
      return [...targets].map(([key, target]) => toPayoutAsset(key, target));
    },
    /** Called when there is a sign that the list has changed. */
    expire: () => registry.expire(),
  };
}

/**
 * Null for a row without a valid symbol or address. The bridge's names of its tokens are left out, because they could
 * say anything.
 */
function normalizeWithdrawalToken(value: unknown): PayoutTarget | null {
  const row = asRecord(value);
  const symbol = asCode(row.symbol, MAX_SYMBOL_CHARS);
  const address = asText(row.address);
  const logo = asText(row.logo);
  if (!symbol || !/^0x[0-9a-f]{40}$/i.test(address)) return null;
  return {
    symbol,
    name: findName(address) || symbol,
    address,
    decimals: Number.isInteger(row.decimals) ? (row.decimals as number) : 18,
    chain: "ETHEREUM",
    label: address.toLowerCase() === NATIVE_ETH_ADDRESS ? "Ethereum" : "ERC20",
    poolFee: num(row.uniswapV3PoolFee),
    viaPoolFee: num(row.viaPoolFee),
    logo: LOGO_PATH.test(logo) ? logo : "",
  };
}

function findName(address: string): string | undefined {
  const known = [...FALLBACK_ETH_TARGETS, DAI];
  return known.find((target) => target.address.toLowerCase() === address.toLowerCase())?.name;
}

function buildRegistry(ethereumTargets: PayoutTarget[]): PayoutTargets {
  const registry = new Map<string, PayoutTarget>();
  for (const target of [...ethereumTargets, DAI]) {
    const key = `${target.symbol.toUpperCase()}/ETH`;
    if (!registry.has(key)) registry.set(key, target);
  }
  return registry.set("USDT/TRX", TRON_USDT);
}

function toPayoutAsset(key: string, target: PayoutTarget): PayoutAsset & { logo: string } {
  const { symbol, name, decimals, address, label, logo } = target;
  const slash = key.lastIndexOf("/");
  return {
    coin: key.slice(0, slash),
    network: key.slice(slash + 1),
    ticker: symbol,
    name,
    decimals,
    address,
    networkLabel: label,
    logo: logo && STABLECOIN_BRIDGE_PAGE_URL + logo,
  };
}
