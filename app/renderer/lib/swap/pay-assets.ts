// What the wallet of each network can pay a swap's deposit in. An order names its asset by coin and network,
// and is paid in the one that matches both, or by hand.
import type { EthereumToken } from "../../../contract/records/ethereum.js";
import { KNOWN_ASSETS, QUSD_ASSET_ID, ZANO_ASSET_ID } from "../../../contract/zano-assets.js";
import type { PayAsset } from "./order/deposit.js";

export const ZANO_PAY_ASSETS: readonly PayAsset[] = [ZANO_ASSET_ID, QUSD_ASSET_ID].map(
  (assetId) => {
    const { ticker, decimalPoint } = KNOWN_ASSETS[assetId]!;
    const coin = ticker.toUpperCase();
    return { coin, network: "ZANO", ticker, decimals: decimalPoint, assetId };
  },
);
export const MONERO_PAY_ASSETS: readonly PayAsset[] = [ownCoin("XMR", 12)];
export const BITCOIN_PAY_ASSETS: readonly PayAsset[] = [ownCoin("BTC", 8)];

/** Anyone can create a token that calls itself USDT, so tokens that the user has added can't pay a deposit. */
export function ethereumPayAssets(tokens: readonly EthereumToken[]): PayAsset[] {
  const listed = tokens
    .filter(({ custom }) => !custom)
    .map(({ symbol, decimals, address }) => ({
      coin: symbol.toUpperCase(),
      network: "ETH",
      ticker: symbol,
      decimals,
      tokenAddress: address,
    }));
  const assets = [ownCoin("ETH", 18), ...listed];
  // If two tokens have the same name, there is no way to tell which one an order means.
  const isClear = ({ coin }: PayAsset) =>
    assets.filter((other) => other.coin === coin).length === 1;
  return assets.filter((asset) => !asset.tokenAddress || isClear(asset));
}

function ownCoin(ticker: string, decimals: number): PayAsset {
  return { coin: ticker, network: ticker, ticker, decimals };
}
