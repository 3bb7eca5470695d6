// The open wallet, as the swap form needs it.
import { QUSD_ASSET_ID, ZANO_ASSET_ID } from "../../../contract/zano-assets.js";
import { atomicToDisplayString, parseAmountToAtomic } from "../../lib/amounts/currency.js";
import { feeAssetNote } from "../../lib/swap/spendable.js";
import { BTC_ASSET, NATIVE_ZANO_ASSETS } from "../../lib/swap/swap-assets.js";
import type { AssetPair } from "../../lib/swap-view/form/pair-rules.js";
import type { SwapHolding, SwapWallet } from "../../lib/swap-view/page.js";
import { FEE_ATOMIC } from "../constants.js";
import { isUnlocked, onSessionChange, state, type BalanceEntry } from "../state.js";
import { showBaseAddress } from "../wallet/address.js";
import {
  getRecentAssetPriceUsd,
  isAssetPriceDoubted,
  onPriceChange,
  refreshPrices,
} from "../wallet/asset-price.js";
import { describeAsset, toAmountText } from "../wallet/balances/holdings.js";
import { refreshBalance } from "../wallet/balances/refresh.js";
import { getSureAtomic, warnOfManyCoins } from "../wallet/many-coins.js";
import { getMaxSendableAtomic } from "../wallet/max-sendable.js";
import { adviseOnQusdFees, describeLastZano, describeMissingZano } from "../wallet/missing-zano.js";

/** The deposit comes from outside, so the wallet needs no ZANO for this. */
export const WAY_TO_ZANO: AssetPair = {
  from: BTC_ASSET,
  to: NATIVE_ZANO_ASSETS.find(({ assetId }) => assetId === ZANO_ASSET_ID)!,
};
const FEE_TEXT = `${atomicToDisplayString(FEE_ATOMIC)} ZANO`;

/**
 * Most members read the shared state when called rather than keeping a copy, so after a change of
 * wallet the next call answers for the new one.
 */
export const swapWallet: SwapWallet = {
  getFile: () => state.currentWalletFile,
  isUnlocked,
  getAddress: () => state.walletAddress,
  // A failed lookup becomes an empty address, so callers need no error handling of their own.
  loadAddress: () => showBaseAddress().catch(() => ""),
  getHolding({ coinFrom, networkFrom }, to) {
    // Coin and network must both match, since a coin's name alone doesn't tell which network it is
    // on.
    const asset = NATIVE_ZANO_ASSETS.find(
      ({ coin, network }) => coin === coinFrom && network === networkFrom,
    );
    // Null means that the asset isn't native or has no balance entry yet. A known balance of zero
    // still gives a holding, marked by holdsNone.
    const entry = asset && state.balancesById.get(asset.assetId!);
    return entry ? describeHolding(asset.assetId!, entry, to?.assetId) : null;
  },
  getPriceUsd: getRecentAssetPriceUsd,
  isPriceDoubted: isAssetPriceDoubted,
  // One listener hears of balances, the address, prices and the session. Nothing is returned to
  // unsubscribe with, so register it once for the life of the page.
  onChange(listener) {
    addEventListener("zuderud-eviduv:balances-updated", listener);
    addEventListener("zuderud-eviduv:address-ready", listener);
    onPriceChange(listener);
    onSessionChange(listener);
  },
  describeRest({ from, to }, send) {
    const { assetId } = from;
    if (!assetId) return "";
    const atomic = parseAmountToAtomic(send, describeAsset(assetId).decimalPoint);
    const lastZano = describeLastZano(assetId, atomic, to.assetId);
    // Either note may be empty; filtering first avoids a stray space.
    return [warnOfManyCoins(assetId, atomic), lastZano].filter(Boolean).join(" ");
  },
  describeArrival: ({ assetId }) => (assetId === QUSD_ASSET_ID ? adviseOnQusdFees() : ""),
  refresh() {
    // Neither refresh is awaited. A failed balance request is dropped here, while refreshPrices
    // handles its own failures.
    refreshBalance().catch(() => {});
    void refreshPrices();
  },
};

function describeHolding(
  assetId: string,
  { totalAtomic, unlockedAtomic }: BalanceEntry,
  received?: string,
): SwapHolding {
  const { ticker, decimalPoint } = describeAsset(assetId);
  // Without the spend key, a total may include money already spent, so no figure is shown and the
  // maximum is zero. The fee fields are left out as well.
  if (state.isViewOnly) {
    return { ticker, decimals: decimalPoint!, balanceText: "—", maxAtomic: 0n, isViewOnly: true };
  }
  const isZano = assetId === ZANO_ASSET_ID;
  const missing = describeMissingZano();
  // Other assets need a separate ZANO balance of at least one fee. An unknown ZANO balance counts
  // as zero, so the note then appears.
  const isFeeCovered = isZano || (state.lastZanoUnlockedAtomic ?? 0n) >= FEE_ATOMIC;
  const maxAtomic = getMaxSendableAtomic(assetId) ?? 0n;
  // If sending the maximum would call for the last-ZANO note, one more fee is held back from the
  // suggested amount. The asset to receive is passed along because the note depends on it too.
  const nextFee = describeLastZano(assetId, maxAtomic, received) ? FEE_ATOMIC : 0n;
  // With a maximum of 100 and a fee of 10, this gives 90. With a maximum of 10 or less it stays as
  // it is, so it never turns negative or drops to zero because of the fee.
  const most = maxAtomic > nextFee ? maxAtomic - nextFee : maxAtomic;
  // An unknown sure amount falls back to the figure above, which also caps it below: with 90
  // there, 70 stays 70 but 95 becomes 90. The maxAtomic field keeps the full maximum.
  const sure = getSureAtomic(assetId) ?? most;
  return {
    ticker,
    decimals: decimalPoint!,
    balanceText: `${toAmountText(assetId, unlockedAtomic)} ${ticker}`,
    maxAtomic,
    sureAtomic: sure < most ? sure : most,
    holdsNone: totalAtomic === 0n,
    stillLocked: totalAtomic > unlockedAtomic,
    feeReserved: isZano,
    missingFee: missing ? { note: missing, swap: WAY_TO_ZANO } : undefined,
    feeNote: isFeeCovered ? "" : feeAssetNote(FEE_TEXT),
  };
}
