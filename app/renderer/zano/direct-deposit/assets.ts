// The coins that Direct Deposit accepts for a Zano wallet, in display order.
import { CURATED_EXTERNAL_ASSETS } from "../../lib/swap/swap-assets.js";

interface DdAsset {
  /** The partner's name for the coin's address. Tokens share Ethereum's address. */
  key: string;
  ticker: string;
  name: string;
  network: string;
  /** The network's name in a caption that is no wider than the QR code above it. */
  networkShort: string;
  /** A file in the pages' shared `assets` folder. */
  logo: string;
}

const ETHEREUM_TOKEN = { network: "Ethereum (ERC-20)", networkShort: "ERC-20" };

export const DD_ASSETS = [
  {
    key: "BTC",
    ticker: "BTC",
    name: "Bitcoin",
    network: "Bitcoin",
    networkShort: "Bitcoin",
    logo: "btc.svg",
  },
  {
    key: "ETH",
    ticker: "ETH",
    name: "Ethereum",
    network: "Ethereum",
    networkShort: "Ethereum",
    logo: "eth.svg",
  },
  { key: "USDT_ETH", ticker: "USDT", name: "Tether", ...ETHEREUM_TOKEN, logo: "usdt.svg" },
  { key: "USDC_ETH", ticker: "USDC", name: "USD Coin", ...ETHEREUM_TOKEN, logo: "usdc.svg" },
  {
    key: "BCH",
    ticker: "BCH",
    name: "Bitcoin Cash",
    network: "Bitcoin Cash",
    networkShort: "Bitcoin Cash",
    logo: "bch.svg",
  },
] as const satisfies DdAsset[];

export type DdAssetKey = (typeof DD_ASSETS)[number]["key"];

/** Works for any asset that the partner names: "USDT_TRX" is USDT. "" for one that the wallet doesn't know. */
export function displayTickerFor(asset: string): string {
  const ticker = asset.toUpperCase().replace(/_.*/, "");
  const known = [...DD_ASSETS, ...CURATED_EXTERNAL_ASSETS];
  return known.some((one) => one.ticker === ticker) ? ticker : "";
}
