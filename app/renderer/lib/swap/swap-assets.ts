// The assets that the swap forms offer. Exchanges list thousands: these are the ones that people look for.
import { QUSD_ASSET_ID, ZANO_ASSET_ID, ZANO_ASSETS } from "../../../contract/zano-assets.js";
import { assetUrl } from "../page/asset-url.js";

export interface SwapAsset {
  /** Upper-case codes, as in `SwapPair`. */
  coin: string;
  network: string;
  ticker: string;
  name: string;
  /** The network as the user knows it, such as "ERC20". */
  networkLabel: string;
  /** The URL of a picture. Without one, the coin is drawn as a letter. */
  icon?: string;
  /** Only for an asset on the Zano network. */
  assetId?: string;
  /** The address of the token's contract. Missing for Ethereum's usual tokens, which have a list of their own. */
  contract?: string;
  /** Whether exchanges share an address on this network, and tell their customers apart by a memo or tag. */
  memo?: boolean;
  /** Set for an asset of the page's own wallet, to tell it from the same token in another one. */
  isOwn?: boolean;
}

/**
 * The Zano assets that exchanges accept. Any other has to be swapped for one of these before it can leave the
 * Zano network.
 */
const EXCHANGED_ZANO_ASSETS = [ZANO_ASSET_ID, QUSD_ASSET_ID];

export const NATIVE_ZANO_ASSETS: readonly SwapAsset[] = ZANO_ASSETS.filter(({ offeredFor }) =>
  offeredFor.includes("wallet"),
).map(({ id, ticker, fullName = ticker, logo }) => ({
  coin: ticker.toUpperCase(),
  network: "ZANO",
  ticker,
  name: fullName,
  networkLabel: "Zano",
  icon: assetUrl(logo),
  assetId: id,
}));

/** The Zano assets that the other networks' pages offer. */
export const PINNED_ZANO_ASSETS = NATIVE_ZANO_ASSETS.filter((asset) => !isWrappedOnly(asset));

export const BTC_ASSET = describe({
  coin: "BTC",
  network: "BTC",
  name: "Bitcoin",
  networkLabel: "Bitcoin",
  icon: "btc.svg",
});
export const ETH_ASSET = describe({
  coin: "ETH",
  network: "ETH",
  name: "Ethereum",
  networkLabel: "Ethereum",
  icon: "eth.svg",
});
export const XMR_ASSET = describe({
  coin: "XMR",
  network: "XMR",
  name: "Monero",
  networkLabel: "Monero",
  icon: "xmr.png",
});

/** In the order in which the picker shows them. */
export const CURATED_EXTERNAL_ASSETS: readonly SwapAsset[] = [
  BTC_ASSET,
  ETH_ASSET,
  XMR_ASSET,
  ...[
    // Ethereum comes first, because the stablecoin's bridge settles there.
    { coin: "USDT", network: "ETH", name: "Tether", networkLabel: "ERC20", icon: "usdt.svg" },
    {
      coin: "USDT",
      network: "TRX",
      name: "Tether",
      networkLabel: "TRC20",
      icon: "usdt.svg",
      contract: "TR7NHqjeKQxGTCi8q8ZY4pL8otSzgjLj6t",
    },
    {
      coin: "USDT",
      network: "BSC",
      name: "Tether",
      networkLabel: "BEP20",
      icon: "usdt.svg",
      contract: "0x55d398326f99059fF775485246999027B3197955",
    },
    { coin: "USDC", network: "ETH", name: "USD Coin", networkLabel: "ERC20", icon: "usdc.svg" },
    {
      coin: "USDC",
      network: "SOL",
      name: "USD Coin",
      networkLabel: "Solana",
      icon: "usdc.svg",
      contract: "EPjFWdd5AufqSSqeM2qN1xzybapC8G4wEGGkZwyTDt1v",
    },
    { coin: "DAI", network: "ETH", name: "Dai", networkLabel: "ERC20", icon: "dai.png" },
    { coin: "SOL", network: "SOL", name: "Solana", networkLabel: "Solana", icon: "sol.svg" },
    { coin: "BNB", network: "BSC", name: "BNB", networkLabel: "BSC", icon: "zavar/bnb.png" },
    { coin: "LTC", network: "LTC", name: "Litecoin", networkLabel: "Litecoin", icon: "ltc.svg" },
    {
      coin: "BCH",
      network: "BCH",
      name: "Bitcoin Cash",
      networkLabel: "Bitcoin Cash",
      icon: "bch.svg",
    },
    { coin: "DOGE", network: "DOGE", name: "Dogecoin", networkLabel: "Dogecoin", icon: "doge.svg" },
    { coin: "TRX", network: "TRX", name: "Tron", networkLabel: "Tron", icon: "trx.svg" },
    {
      coin: "TON",
      network: "TON",
      name: "Toncoin",
      networkLabel: "TON",
      icon: "ton.svg",
      memo: true,
    },
    {
      coin: "XRP",
      network: "XRP",
      name: "XRP",
      networkLabel: "XRP Ledger",
      icon: "xrp.svg",
      memo: true,
    },
    { coin: "ADA", network: "ADA", name: "Cardano", networkLabel: "Cardano", icon: "ada.svg" },
    { coin: "DOT", network: "DOT", name: "Polkadot", networkLabel: "Polkadot", icon: "dot.svg" },
    {
      coin: "AVAX",
      network: "AVAXC",
      name: "Avalanche",
      networkLabel: "C-Chain",
      icon: "avax.svg",
    },
    {
      coin: "MATIC",
      network: "MATIC",
      name: "Polygon",
      networkLabel: "Polygon",
      icon: "matic.svg",
    },
    {
      coin: "ATOM",
      network: "ATOM",
      name: "Cosmos",
      networkLabel: "Cosmos",
      icon: "atom.svg",
      memo: true,
    },
    { coin: "NEAR", network: "NEAR", name: "NEAR", networkLabel: "NEAR" },
    { coin: "DASH", network: "DASH", name: "Dash", networkLabel: "Dash", icon: "dash.svg" },
    { coin: "ZEC", network: "ZEC", name: "Zcash", networkLabel: "Zcash", icon: "zec.svg" },
  ].map(describe),
];

export const isNative = ({ assetId }: SwapAsset) => assetId !== undefined;

/** Whether the asset can only be had by a swap on the Zano network. */
export function isWrappedOnly({ assetId }: SwapAsset): boolean {
  return assetId !== undefined && !EXCHANGED_ZANO_ASSETS.includes(assetId);
}

function describe({ icon, ...asset }: Omit<SwapAsset, "ticker">): SwapAsset {
  return { ...asset, ticker: asset.coin, ...(icon && { icon: assetUrl(icon) }) };
}
