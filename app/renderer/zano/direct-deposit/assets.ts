// The coins that a Zano wallet can be paid in through Direct Deposit, in the order in which they are shown.
interface DdAsset {
  /** The partner's name for the coin's address. The tokens share that of Ethereum. */
  key: string;
  ticker: string;
  name: string;
  network: string;
  /** For a caption no wider than the QR code above it. */
  networkShort: string;
  /** A file of the pages' shared `assets` folder. */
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

/** For any asset that the partner names: "USDT_TRX" is USDT. */
export function displayTickerFor(asset: string): string {
  const name = asset.toUpperCase();
  return DD_ASSETS.find(({ key }) => key === name)?.ticker ?? name.replace(/_.*/, "");
}
