// The kinds of pairs that the bridge supports.
import { NATIVE_PROVIDER_NAME } from "../../../contract/native-provider.js";
import type { SwapPair } from "../../../contract/records/swap.js";
import { ProviderError } from "../provider.js";
import { type Coin, coinByKey, type CoinSide } from "./coins/coins.js";

/** One side of nearly every pair of the bridge. */
export const QUSD_KEY = "QUSD/ZANO";
/** Only ever paid out, and only for a deposit on Ethereum. */
export const ZANO_PAYOUT_KEY = "ZANO/ZANO";
/** The tokens that can be deposited on Ethereum. */
const DEPOSITABLE: ReadonlySet<string> = new Set(["USDT/ETH", "USDC/ETH"]);

/** A key names a coin and its network, such as "USDT/ETH". */
export function assetKeys(pair: SwapPair): { from: string; to: string } {
  return {
    from: assetKey(pair.coinFrom, pair.networkFrom),
    to: assetKey(pair.coinTo, pair.networkTo),
  };
}

/** A stablecoin for qUSD or ZANO. The user signs the deposit on Ethereum themselves, so there is no order. */
export function isSignedDeposit(pair: SwapPair): boolean {
  const { from, to } = assetKeys(pair);
  return DEPOSITABLE.has(from) && (to === QUSD_KEY || to === ZANO_PAYOUT_KEY);
}

/** Undefined for a pair without any of `COINS`. */
export function findCoinLeg(pair: SwapPair): { coin: Coin; side: CoinSide } | undefined {
  const { from, to } = assetKeys(pair);
  const side = to === QUSD_KEY ? "deposit" : "payout";
  if (side === "payout" && from !== QUSD_KEY) return undefined;
  const coin = coinByKey(side === "deposit" ? from : to);
  return coin && { coin, side };
}

/** Pages hide a row whose error says "not supported": another provider may carry the pair. */
export function notSupported(detail: string): ProviderError {
  return new ProviderError(`${NATIVE_PROVIDER_NAME}: ${detail} is not supported`, 400);
}

function assetKey(coin: string, network: string): string {
  return `${coin}/${network}`.toUpperCase();
}
