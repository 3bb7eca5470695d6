// The choice of assets in the Send form: everything that the wallet holds, and the assets that it
// knows.
import { findZanoAsset, KNOWN_ASSETS } from "../../../contract/zano-assets.js";
import { assetUrl } from "../../lib/page/asset-url.js";
import { showDropdown } from "../../lib/ui/dropdown.js";
import { state } from "../state.js";
import {
  describeAsset,
  getLocked,
  getTotal,
  sortUnknownLast,
  toAmountText,
} from "./balances/holdings.js";

/** Not ZANO's logo, because anyone can give an asset any name. */
const UNKNOWN_ASSET_MARK = "zano-asset.svg";

export function getAssetLogoUrl(assetId: string): string | undefined {
  const logo = findZanoAsset(assetId)?.logo;
  return logo && assetUrl(logo);
}

export function populateAssetSelector(wrapper: HTMLElement | null): void {
  if (!wrapper) return;
  // The selected asset may have left the wallet, but the list must always show what the form will
  // send.
  const assetIds = new Set([
    ...[...state.balancesById.keys()].filter((id) => id in KNOWN_ASSETS || getTotal(id)),
    ...Object.keys(KNOWN_ASSETS),
    state.selectedAssetId,
  ]);
  const options = sortUnknownLast(assetIds, (assetId) => assetId).map((assetId) => ({
    value: assetId,
    label: describeHolding(assetId),
    icon: getAssetLogoUrl(assetId) ?? assetUrl(UNKNOWN_ASSET_MARK),
  }));
  showDropdown(wrapper, options, state.selectedAssetId);
}

/** The total balance, as in the wallet's other views, and how much of it can't be spent yet. */
function describeHolding(assetId: string): string {
  const { fullName, ticker } = describeAsset(assetId);
  const entry = state.balancesById.get(assetId);
  const pending = entry ? getLocked(entry) : 0n;
  const pendingText = pending ? ` · ${toAmountText(assetId, pending)} pending` : "";
  const holding = `${toAmountText(assetId, getTotal(assetId))} ${ticker}${pendingText}`;
  return fullName ? `${fullName} (${holding})` : holding;
}
