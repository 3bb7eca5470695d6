import type { SwapPair } from "../../../bridge/records/swap.js";

/** The bridge's own side of nearly every pair. */
export const QUSD_KEY = "QUSD/ZANO";
/** Only ever paid out, and only for a deposit on Ethereum. */
export const ZANO_PAYOUT_KEY = "ZANO/ZANO";
/** What can be deposited on Ethereum. */
export const DEPOSITABLE: ReadonlySet<string> = new Set(["USDT/ETH", "USDC/ETH"]);

/** A coin with its network, as "USDT/ETH". */
export function assetKeys(pair: SwapPair): { from: string; to: string } {
  return {
    from: assetKey(pair.coinFrom, pair.networkFrom),
    to: assetKey(pair.coinTo, pair.networkTo),
  };
}

function assetKey(coin: string, network: string): string {
  return `${coin}/${network}`.toUpperCase();
}
