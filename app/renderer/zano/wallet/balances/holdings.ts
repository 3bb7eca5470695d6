// What the open wallet holds, and what that is worth.
import {
  findZanoAsset,
  getAssetsFor,
  QUSD_ASSET_ID,
  ZANO_ASSET_ID,
} from "../../../../contract/zano-assets.js";
import { atomicToDisplayString } from "../../../lib/amounts/currency.js";
import { formatUsd } from "../../../lib/amounts/dollars.js";
import { groupThousands } from "../../../lib/send/send-amount.js";
import { ZANO_DISPLAY_DECIMALS } from "../../constants.js";
import { state, type BalanceEntry } from "../../state.js";
import { getAssetPriceUsd } from "../asset-price.js";

/** The assets that count towards the portfolio. */
export const BALANCE_TILES = getAssetsFor("wallet");

interface ShownAsset {
  /** For an asset outside the wallet's own table, this includes the asset's id. */
  ticker: string;
  /** Only for assets in the wallet's own table. */
  fullName?: string;
  /** Without decimals, an amount of the asset has no meaning. */
  decimalPoint?: number;
}

/** Someone else chose the text, which must not pass for part of the sentence around it. */
export const PLAIN_TICKER = /^[a-z0-9]{1,14}$/i;

/**
 * Anyone can create an asset, name it after a valuable one and send it to strangers. The wallet's own table therefore
 * comes before what a node reports, and the name of any other asset never stands alone.
 */
export function describeAsset(assetId: string): ShownAsset {
  const reported = state.assetsById.get(assetId);
  const known = findZanoAsset(assetId);
  if (known) {
    const { ticker, fullName = ticker, decimalPoint = reported?.decimalPoint } = known;
    return { ticker, fullName, decimalPoint };
  }
  const name = PLAIN_TICKER.test(reported?.ticker ?? "") ? `${reported!.ticker} · ` : "";
  const ticker = `${name}unknown asset ${assetId.slice(0, 8)}`.trim();
  return { ticker, decimalPoint: reported?.decimalPoint };
}

/** Returns the items in their order, but those of assets outside the wallet's own table last. */
export function sortUnknownLast<Item>(
  items: Iterable<Item>,
  getAssetId: (item: Item) => string | undefined,
): Item[] {
  const rank = (item: Item) => (findZanoAsset(getAssetId(item) ?? "") ? 0 : 1);
  return [...items].sort((a, b) => rank(a) - rank(b));
}

/** The first answer always brings the known assets, whatever the wallet holds. */
export function areBalancesKnown(): boolean {
  return state.assetsById.size > 0;
}

/** Returns null while the balance isn't known. */
export function getTotal(assetId: string): bigint | null {
  return state.balancesById.get(assetId)?.totalAtomic ?? null;
}

export function getLocked({ totalAtomic, unlockedAtomic }: BalanceEntry): bigint {
  return totalAtomic > unlockedAtomic ? totalAtomic - unlockedAtomic : 0n;
}

export function toAmountText(assetId: string, atomic: bigint | null, maxDecimals?: number): string {
  const { decimalPoint } = describeAsset(assetId);
  return decimalPoint === undefined || atomic === null
    ? "—"
    : groupThousands(atomicToDisplayString(atomic, decimalPoint, maxDecimals));
}

/** For calculating what an amount is worth. 0 while it isn't known. */
export const toNumber = (assetId: string, atomic: bigint | null) =>
  Number(atomicToDisplayString(atomic ?? 0n, describeAsset(assetId).decimalPoint));

/** Adds up the dollar value of each entry's amount. Assets without a price are left out. */
export function computePortfolioUsdTotal(pick = (entry: BalanceEntry) => entry.totalAtomic) {
  let total = 0;
  let hasMarketPriced = false;
  for (const { id: assetId, ticker } of BALANCE_TILES) {
    const entry = state.balancesById.get(assetId);
    const price = getAssetPriceUsd(ticker) ?? 0;
    const value = entry ? toNumber(assetId, pick(entry)) * price : 0;
    if (value <= 0) continue;
    total += value;
    hasMarketPriced ||= assetId !== QUSD_ASSET_ID;
  }
  return { total, hasMarketPriced };
}

/** False while the balance of any asset that counts towards the portfolio isn't known. */
export const isPortfolioKnown = () => BALANCE_TILES.every(({ id }) => getTotal(id) !== null);

/** The sidebar's amount of ZANO. A "+" tells that the figure above it doesn't include the amount, for lack of a price. */
export function zanoText(): string {
  const zano = getTotal(ZANO_ASSET_ID);
  const isLeftOut =
    zano && getAssetPriceUsd("ZANO") === null && computePortfolioUsdTotal().total > 0;
  return `${isLeftOut ? "+ " : ""}${toAmountText(ZANO_ASSET_ID, zano, ZANO_DISPLAY_DECIMALS)}`;
}

/**
 * The figure beside "qUSD" in the sidebar, marked "≈" if it includes market prices. It is "—" if nothing that the
 * wallet holds has a price: its value is unknown then, not zero.
 */
export function portfolioText(): string {
  const { total, hasMarketPriced } = computePortfolioUsdTotal();
  if (total === 0 && BALANCE_TILES.some(({ id }) => getTotal(id))) return "—";
  return formatUsd(total, { sign: "", isRough: hasMarketPriced });
}
