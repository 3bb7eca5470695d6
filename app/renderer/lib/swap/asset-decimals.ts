// How many decimals an asset has on its network.
import { ZANO_ASSETS } from "../../../contract/zano-assets.js";
import { assetKey } from "./asset-catalogue.js";
import type { SwapAsset } from "./swap-assets.js";

/** The assets on other networks, by their decimals. */
const EXTERNAL_KEYS: Record<number, string> = {
  6: "USDT:ETH USDC:ETH USDT:TRX USDC:SOL TRX:TRX XRP:XRP ADA:ADA ATOM:ATOM",
  8: "BTC:BTC LTC:LTC BCH:BCH DOGE:DOGE DASH:DASH ZEC:ZEC",
  9: "SOL:SOL TON:TON",
  10: "DOT:DOT",
  12: "XMR:XMR",
  18: "ETH:ETH DAI:ETH USDT:BSC BNB:BSC AVAX:AVAXC MATIC:MATIC",
  24: "NEAR:NEAR",
};
const DECIMALS = new Map([
  ...ZANO_ASSETS.map(
    ({ ticker: coin, decimalPoint }) =>
      [assetKey({ coin, network: "ZANO" }), decimalPoint] as const,
  ),
  ...Object.entries(EXTERNAL_KEYS).flatMap(([decimals, keys]) =>
    keys.split(" ").map((key) => [key, Number(decimals)] as const),
  ),
]);

/** Undefined if they aren't known. */
export function findDecimals(asset: Pick<SwapAsset, "coin" | "network">): number | undefined {
  return DECIMALS.get(assetKey(asset));
}
