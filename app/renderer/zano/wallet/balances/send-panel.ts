// Shows the balance of the chosen asset in the Send form.
import { ZANO_ASSET_ID } from "../../../../contract/zano-assets.js";
import { $, setText } from "../../../lib/ui/dom.js";
import { state } from "../../state.js";
import { getMaxSendableAtomic } from "../max-sendable.js";
import { describeMissingZano } from "../missing-zano.js";
import { describeAsset, getLocked, toAmountText } from "./holdings.js";

export function updateSendDialogBalances(): void {
  const { selectedAssetId } = state;
  const entry = state.isViewOnly ? undefined : state.balancesById.get(selectedAssetId);
  const withTicker = (atomic: bigint) =>
    `${toAmountText(selectedAssetId, atomic)} ${describeAsset(selectedAssetId).ticker}`;

  $("btnSendMax").toggleAttribute("disabled", state.isViewOnly);
  const available = entry ? getMaxSendableAtomic(selectedAssetId) : null;
  setText($("sendBalanceMax"), available === null ? "—" : withTicker(available));
  const isZanoMissing = describeMissingZano() !== "";
  const isFeeApart = entry && selectedAssetId !== ZANO_ASSET_ID;
  setText($("sendFeeReserve"), isFeeApart || isZanoMissing ? describeFeeReserve() : "");
  $("btnSendGetZano").toggleAttribute("hidden", !isZanoMissing);

  const pending = entry ? getLocked(entry) : 0n;
  $("sendBalancePendingRow").toggleAttribute("hidden", !pending);
  setText($("sendBalancePending"), pending ? withTicker(pending) : "—");
}

function describeFeeReserve(): string {
  const entry = state.balancesById.get(ZANO_ASSET_ID);
  const pending = entry ? getLocked(entry) : 0n;
  const [usable, locked] = [entry?.unlockedAtomic ?? 0n, pending].map((atomic) =>
    toAmountText(ZANO_ASSET_ID, atomic),
  );
  return `For fees, you have ${usable} ZANO${pending ? `, and ${locked} ZANO pending` : ""}.`;
}
