// The Send form's choice of assets: all that the wallet holds, and those that the wallet knows.
import { showDropdown } from "../../lib/markup/dropdown.js";
import {
  BCHX_ASSET_ID,
  BCHX_LOGO_URL,
  BNBX_ASSET_ID,
  BNBX_LOGO_URL,
  BTCX_ASSET_ID,
  BTCX_LOGO_URL,
  DAIX_ASSET_ID,
  DAIX_LOGO_URL,
  ETHX_ASSET_ID,
  ETHX_LOGO_URL,
  KNOWN_ASSETS,
  QUSD_ASSET_ID,
  QUSD_LOGO_URL,
  SOLX_ASSET_ID,
  SOLX_LOGO_URL,
  TONX_ASSET_ID,
  TONX_LOGO_URL,
  ZANO_ASSET_ID,
  ZANO_LOGO_URL,
} from "../constants.js";
import { state } from "../state.js";
import { describeAsset, toAmountText } from "./balances/index.js";

const LOGOS = new Map([
  [QUSD_ASSET_ID, QUSD_LOGO_URL],
  [ZANO_ASSET_ID, ZANO_LOGO_URL],
  [BTCX_ASSET_ID, BTCX_LOGO_URL],
  [ETHX_ASSET_ID, ETHX_LOGO_URL],
  [BCHX_ASSET_ID, BCHX_LOGO_URL],
  [DAIX_ASSET_ID, DAIX_LOGO_URL],
  [BNBX_ASSET_ID, BNBX_LOGO_URL],
  [TONX_ASSET_ID, TONX_LOGO_URL],
  [SOLX_ASSET_ID, SOLX_LOGO_URL],
]);

export function getAssetLogoUrl(assetId: string): string | undefined {
  return LOGOS.get(assetId);
}

/** The whole balance, as in the wallet's other views, and how much of it can't be spent yet. */
function describeHolding(assetId: string): string {
  const { fullName, ticker } = describeAsset(assetId);
  const { totalAtomic = 0n, unlockedAtomic = 0n } = state.balancesById.get(assetId) ?? {};
  const pending = totalAtomic - unlockedAtomic;
  const pendingText = pending > 0n ? ` · ${toAmountText(assetId, pending)} pending` : "";
  return `${fullName} (${toAmountText(assetId, totalAtomic)} ${ticker}${pendingText})`;
}

export function populateAssetSelector(wrapper: HTMLElement | null): void {
  if (!wrapper) return;
  // The chosen one may have left the wallet: what is shown is always what the form means.
  const assetIds = new Set([
    ...state.balancesById.keys(),
    ...Object.keys(KNOWN_ASSETS),
    state.selectedAssetId,
  ]);
  const options = [...assetIds].map((assetId) => ({
    value: assetId,
    label: describeHolding(assetId),
    icon: getAssetLogoUrl(assetId),
  }));
  showDropdown(wrapper, options, state.selectedAssetId);
}
