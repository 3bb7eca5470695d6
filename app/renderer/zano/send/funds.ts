// Checks whether the wallet can pay an amount now and, if not, tells when it can.
import { ZANO_ASSET_ID } from "../../../contract/zano-assets.js";
import { atomicToDisplayString } from "../../lib/amounts/currency.js";
import { formatUnlockEta } from "../../lib/amounts/locked-funds.js";
import { groupThousands } from "../../lib/send/send-amount.js";
import { CONFIRMATION_THRESHOLD, FEE_ATOMIC, ZANO_BLOCK_SECONDS } from "../constants.js";
import { state } from "../state.js";
import { describeAsset, getLocked, toAmountText } from "../wallet/balances/holdings.js";
import { describeMissingZano } from "../wallet/missing-zano.js";
import { SendRefusal } from "./refusals.js";

export interface AssetAmount {
  assetId: string;
  ticker: string;
  /** The asset's decimals. */
  dp: number;
  amountAtomic: bigint;
}

/** Throws a `SendRefusal`. If a balance isn't known, the wallet decides. */
export function checkFunds({ assetId, amountAtomic, dp, ticker }: AssetAmount): void {
  const unlocked = state.balancesById.get(assetId)?.unlockedAtomic;
  if (unlocked !== undefined && unlocked < amountAtomic) {
    const [needed, available] = [amountAtomic, unlocked].map(
      (atomic) => `${groupThousands(atomicToDisplayString(atomic, dp))} ${ticker}`,
    );
    const shortage = `Not enough unlocked ${ticker}. You need ${needed}, but only ${available} is unlocked.`;
    throw new SendRefusal([shortage, describePending(assetId)].filter(Boolean).join("\n"));
  }
  const unlockedZano =
    state.balancesById.get(ZANO_ASSET_ID)?.unlockedAtomic ?? state.lastZanoUnlockedAtomic;
  const neededZano = assetId === ZANO_ASSET_ID ? amountAtomic + FEE_ATOMIC : FEE_ATOMIC;
  if (unlockedZano === null || unlockedZano >= neededZano) return;
  const missing = describeMissingZano();
  if (missing) throw new SendRefusal(missing);
  const [needed, available] = [neededZano, unlockedZano].map((atomic) =>
    groupThousands(atomicToDisplayString(atomic)),
  );
  const shortage = `Not enough unlocked ZANO for fee. Need at least ${needed} ZANO, but only ${available} ZANO is unlocked.`;
  throw new SendRefusal([shortage, describePending(ZANO_ASSET_ID)].filter(Boolean).join("\n"));
}

/** Returns "" if all of the asset can be spent. */
export function describePending(assetId: string): string {
  const entry = state.balancesById.get(assetId);
  const pending = entry ? getLocked(entry) : 0n;
  if (!pending) return "";
  const amount = `${toAmountText(assetId, pending)} ${describeAsset(assetId).ticker}`;
  // Until the history shows more, assume that it takes as long as for a payment that has just come
  // in.
  const unlock = state.lockedUnlock ?? {
    blocksRemaining: CONFIRMATION_THRESHOLD,
    computedAtMs: Date.now(),
  };
  const eta = formatUnlockEta({ ...unlock, blockSeconds: ZANO_BLOCK_SECONDS });
  return `${amount} is still pending and can be spent ${eta}.`;
}
