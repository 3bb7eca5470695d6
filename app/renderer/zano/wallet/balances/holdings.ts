// What the open wallet holds, and what that is worth.
import { atomicToDisplayString } from "../../../lib/amounts/currency.js";
import {
  BCHX_ASSET_ID,
  BCHX_LOGO_URL,
  BTCX_ASSET_ID,
  BTCX_LOGO_URL,
  ETHX_ASSET_ID,
  ETHX_LOGO_URL,
  KNOWN_ASSETS,
  QUSD_ASSET_ID,
  QUSD_LOGO_URL,
  ZANO_ASSET_ID,
  ZANO_LOGO_URL,
  type AssetDescription,
} from "../../constants.js";
import { state, type BalanceEntry } from "../../state.js";
import { formatTokenAmount } from "./number-text.js";

/** Only these count in the portfolio. */
export const BALANCE_TILES = [
  { assetId: QUSD_ASSET_ID, logo: QUSD_LOGO_URL, ticker: "qUSD" },
  { assetId: ZANO_ASSET_ID, logo: ZANO_LOGO_URL, ticker: "ZANO" },
  { assetId: BTCX_ASSET_ID, logo: BTCX_LOGO_URL, ticker: "BTCX" },
  { assetId: ETHX_ASSET_ID, logo: ETHX_LOGO_URL, ticker: "ETHX" },
  { assetId: BCHX_ASSET_ID, logo: BCHX_LOGO_URL, ticker: "BCHX" },
];

const UNKNOWN_ASSET: AssetDescription = { ticker: "ASSET", decimalPoint: 12, fullName: "ASSET" };

export function describeAsset(assetId: string): Readonly<AssetDescription> {
  return state.assetsById.get(assetId) ?? KNOWN_ASSETS[assetId] ?? UNKNOWN_ASSET;
}

/** The first answer brings the known assets, whatever the wallet holds. */
export function areBalancesKnown(): boolean {
  return state.assetsById.size > 0;
}

export function getTotal(assetId: string): bigint {
  return state.balancesById.get(assetId)?.totalAtomic ?? 0n;
}

export function getLocked({ totalAtomic, unlockedAtomic }: BalanceEntry): bigint {
  return totalAtomic > unlockedAtomic ? totalAtomic - unlockedAtomic : 0n;
}

export function toAmountText(assetId: string, atomic: bigint, maxDecimals?: number): string {
  return atomicToDisplayString(atomic, describeAsset(assetId).decimalPoint, maxDecimals);
}

/** In dollars; 0 where it isn't known. */
export function getPrice(ticker: string): number {
  const price = state.usdPrices?.[ticker]?.usd;
  return Number.isFinite(price) ? Math.max(price!, 0) : 0;
}

/** The dollar value of an amount of each entry; what has no price is left out. */
export function computePortfolioUsdTotal(pick = (entry: BalanceEntry) => entry.totalAtomic) {
  let total = 0;
  let hasMarketPriced = false;
  for (const { assetId, ticker } of BALANCE_TILES) {
    const entry = state.balancesById.get(assetId);
    // A qUSD is a dollar, whether prices are known or not.
    const price = assetId === QUSD_ASSET_ID ? 1 : getPrice(ticker);
    const value = entry ? Number(toAmountText(assetId, pick(entry))) * price : 0;
    if (value <= 0) continue;
    total += value;
    hasMarketPriced ||= assetId !== QUSD_ASSET_ID;
  }
  return { total, hasMarketPriced };
}

/** The figure beside "qUSD" in the sidebar: a rough one as soon as a market price counts in it. */
export function portfolioText(): string {
  const { total, hasMarketPriced } = computePortfolioUsdTotal();
  return `${hasMarketPriced ? "≈ " : ""}${formatTokenAmount(total)}`;
}
