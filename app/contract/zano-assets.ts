// The assets on the Zano network that the wallet knows by itself. For all others it relies on what a node says.
import { ZANO_ASSET_IDS } from "./build-settings.js";

export interface AssetDescription {
  ticker: string;
  decimalPoint: number;
}

/**
 * - `wallet`: in every picker, and counted in the portfolio, whether the wallet holds it or not
 * - `receive`: named beside the wallet's address
 * - `price`: valued by its own price source
 */
type AssetUse = "wallet" | "receive" | "price";

export interface ZanoAsset extends Partial<AssetDescription> {
  id: string;
  ticker: string;
  fullName?: string;
  /** A file in the pages' shared `assets` folder: the wallet's own screens fetch no images. */
  logo: string;
  offeredFor: readonly AssetUse[];
}

export const ZANO_ASSET_ID = "d6329b5b1f7c0805b5c345f4957554002a2f557845f64d7645dae0e051a6498a";
export const QUSD_ASSET_ID = ZANO_ASSET_IDS.qUSD;

/** Known decimals take precedence over what a node reports: the bridge scales ETH down to six. */
export const ZANO_ASSETS: readonly ZanoAsset[] = [
  {
    id: ZANO_ASSET_ID,
    ticker: "ZANO",
    decimalPoint: 12,
    fullName: "Zano",
    logo: "zano-logo.svg",
    offeredFor: ["wallet", "receive"],
  },
  {
    id: QUSD_ASSET_ID,
    ticker: "qUSD",
    decimalPoint: 4,
    fullName: "Q Dollar",
    logo: "qusd.svg",
    offeredFor: ["wallet", "receive"],
  },
  {
    id: ZANO_ASSET_IDS.BTCX,
    ticker: "BTCX",
    decimalPoint: 8,
    fullName: "Wrapped Bitcoin",
    logo: "btc.svg",
    offeredFor: ["wallet", "receive", "price"],
  },
  {
    id: ZANO_ASSET_IDS.ETHX,
    ticker: "ETHX",
    decimalPoint: 6,
    fullName: "Wrapped Ethereum",
    logo: "eth.svg",
    offeredFor: ["wallet", "receive", "price"],
  },
  {
    id: ZANO_ASSET_IDS.BCHX,
    ticker: "BCHX",
    decimalPoint: 8,
    fullName: "Wrapped Bitcoin Cash",
    logo: "bch.svg",
    offeredFor: ["wallet", "receive", "price"],
  },
  { id: ZANO_ASSET_IDS.TONX, ticker: "TONX", logo: "ton.svg", offeredFor: ["receive"] },
  { id: ZANO_ASSET_IDS.SOLX, ticker: "SOLX", logo: "sol.svg", offeredFor: ["receive"] },
  { id: ZANO_ASSET_IDS.DAIX, ticker: "DAIX", logo: "dai.png", offeredFor: [] },
  { id: ZANO_ASSET_IDS.BNBX, ticker: "BNBX", logo: "zavar/bnb.png", offeredFor: [] },
];

/** The assets for one use, with qUSD first. */
export function getAssetsFor(use: AssetUse): ZanoAsset[] {
  const assets = ZANO_ASSETS.filter(({ offeredFor }) => offeredFor.includes(use));
  return assets.sort((a, b) => Number(b.id === QUSD_ASSET_ID) - Number(a.id === QUSD_ASSET_ID));
}

const isDescribed = (asset: ZanoAsset): asset is ZanoAsset & AssetDescription =>
  asset.decimalPoint !== undefined;

/** By id, the assets whose decimals the wallet knows. */
export const KNOWN_ASSETS: Readonly<Record<string, Readonly<AssetDescription>>> =
  Object.fromEntries(
    ZANO_ASSETS.filter(isDescribed).map(({ id, ticker, decimalPoint }) => [
      id,
      { ticker, decimalPoint },
    ]),
  );

export function findZanoAsset(assetId: string): ZanoAsset | undefined {
  return ZANO_ASSETS.find(({ id }) => id === assetId);
}
