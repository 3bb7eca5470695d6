import { ZANO_ASSET_ID } from "../../../contract/zano-assets.js";
import { FEE_ATOMIC } from "../constants.js";
import { state } from "../state.js";

/** The most of an asset that one transfer can move. Null while that isn't known, and for a view-only wallet. */
export function getMaxSendableAtomic(assetId = state.selectedAssetId): bigint | null {
  if (state.isViewOnly) return null;
  // ZANO pays the fee of every transfer.
  const [fee, lastKnown] =
    assetId === ZANO_ASSET_ID ? [FEE_ATOMIC, state.lastZanoUnlockedAtomic] : [0n, null];
  const unlocked = state.balancesById.get(assetId)?.unlockedAtomic ?? lastKnown;
  if (unlocked === null) return null;
  return unlocked > fee ? unlocked - fee : 0n;
}
