// A payment can combine only so many coins. The wallet program takes the largest ones, but doesn't list them.
import { ZANO_ASSET_ID } from "../../../contract/zano-assets.js";
import { describeManyCoins, roundDown } from "../../lib/send/many-coins.js";
import { FEE_ATOMIC } from "../constants.js";
import { state } from "../state.js";
import { describeAsset, getLocked } from "./balances/holdings.js";

const MAX_COINS = 79n;

/** The least that the largest coins can add up to. Null if all coins fit into one payment, or if that isn't known. */
export function getSureAtomic(assetId: string): bigint | null {
  const entry = state.balancesById.get(assetId);
  if (!entry?.coins || state.isViewOnly) return null;
  const { unlockedAtomic, coins } = entry;
  // Beside another asset, the fee takes a coin of its own.
  const [room, fee] = assetId === ZANO_ASSET_ID ? [MAX_COINS, FEE_ATOMIC] : [MAX_COINS - 1n, 0n];
  if (coins.count <= room) return null;
  // The largest coin may be locked.
  const largest = getLocked(entry) < coins.largestAtomic ? coins.largestAtomic : 0n;
  const others = ((unlockedAtomic - largest) * (room - 1n)) / (coins.count - 1n);
  const sure = largest + others - fee;
  return sure > 0n ? roundDown(sure) : null;
}

/** Warns that an amount may need too many coins, or returns "". */
export function warnOfManyCoins(assetId: string, amountAtomic: bigint): string {
  const sure = getSureAtomic(assetId);
  if (sure === null || amountAtomic < sure) return "";
  const { ticker, decimalPoint } = describeAsset(assetId);
  return describeManyCoins(sure, decimalPoint!, ticker);
}
