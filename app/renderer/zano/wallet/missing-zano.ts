// Every payment costs a fee in ZANO, whichever asset it moves. A wallet without ZANO can't pay anything, and can't
// swap another asset for ZANO either.
import { ZANO_ASSET_ID } from "../../../contract/zano-assets.js";
import { atomicToDisplayString } from "../../lib/amounts/currency.js";
import { describeStuckAssets } from "../../lib/send/stuck-assets.js";
import { FEE_ATOMIC } from "../constants.js";
import { state } from "../state.js";
import { describeAsset, getTotal, sortUnknownLast } from "./balances/holdings.js";

/** Null while it isn't known, and for a view-only wallet, which can't tell what is left. */
const getZano = () => (state.isViewOnly ? null : getTotal(ZANO_ASSET_ID));

/**
 * Says that the wallet can't pay any fee, not even with the coins that are locked or on their way. Returns "" if it
 * can, or if its balance isn't known.
 */
export function describeMissingZano(): string {
  const total = getZano();
  if (total === null || total >= FEE_ATOMIC) return "";
  const [fee, held] = [FEE_ATOMIC, total].map((atomic) => atomicToDisplayString(atomic));
  return `Every payment costs ${fee} ZANO, and this wallet has ${held} ZANO.`;
}

/** Returns "" if the wallet has ZANO, or if its balance isn't known. */
export const adviseOnQusdFees = () =>
  describeMissingZano() && "To send qUSD later, this wallet also needs a little ZANO.";

/**
 * Warns that the wallet's other assets would be stuck after a payment, or returns "". `received` is an asset
 * that the wallet gets for the payment.
 */
export function describeLastZano(assetId: string, amountAtomic: bigint, received?: string): string {
  if (assetId !== ZANO_ASSET_ID) return "";
  const total = getZano();
  if (total === null || total < amountAtomic + FEE_ATOMIC) return "";
  if (total - amountAtomic - FEE_ATOMIC >= FEE_ATOMIC) return "";
  const held = sortUnknownLast(state.balancesById.keys(), (id) => id).filter(
    (id) => id !== ZANO_ASSET_ID && getTotal(id),
  );
  if (held.length || !received || received === ZANO_ASSET_ID) {
    return describeStuckAssets(
      held.map((id) => describeAsset(id).ticker),
      "ZANO",
    );
  }
  return `Your ${describeAsset(received).ticker} can't be sent without ZANO.`;
}
