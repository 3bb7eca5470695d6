// Which assets can be chosen for a swap, and which pairs of them.
import type { BridgeAsset } from "../../../contract/records/swap-requests.js";
import { CURATED_EXTERNAL_ASSETS, isNative, isWrappedOnly, type SwapAsset } from "./swap-assets.js";

export interface PickerChip {
  id: string;
  label: string;
  matches: (asset: SwapAsset) => boolean;
}

const STABLE_TICKER = /usd|eur|dai|frax|bold|^wm$/i;
const STABLE_NAME = /dollar|usd|euro|stable/i;

/** The filters for a list of assets. */
export const PICKER_CHIPS: readonly PickerChip[] = [
  { id: "all", label: "All", matches: () => true },
  { id: "stable", label: "Stablecoins", matches: looksStable },
  { id: "eth", label: "Ethereum", matches: ({ network }) => network === "ETH" },
  { id: "trx", label: "Tron", matches: ({ network }) => network === "TRX" },
  { id: "sol", label: "Solana", matches: ({ network }) => network === "SOL" },
  { id: "bsc", label: "BSC", matches: ({ network }) => network === "BSC" },
];

/** The assets that the stablecoin's bridge pays out besides the curated ones. */
let payoutAssets: readonly SwapAsset[] = [];

/** All assets outside the Zano network. */
export function externalAssets(): readonly SwapAsset[] {
  return [...CURATED_EXTERNAL_ASSETS, ...payoutAssets];
}

/** Replaces what was merged before. Returns the assets that aren't on the curated list. */
export function mergeDynamicExternalAssets(rows: readonly BridgeAsset[]): readonly SwapAsset[] {
  const merged = new Map<string, SwapAsset>();
  for (const { coin, network, ticker, name, networkLabel, address, icon } of rows) {
    const key = assetKey({ coin, network });
    if (merged.has(key) || findCuratedAsset(coin, network, CURATED_EXTERNAL_ASSETS)) continue;
    const asset = { coin, network, ticker, name, networkLabel, contract: address };
    merged.set(key, { ...asset, ...(icon && { icon }) });
  }
  payoutAssets = [...merged.values()];
  return payoutAssets;
}

/** The key by which pages compare assets and save the chosen ones. */
export function assetKey({ coin, network }: Pick<SwapAsset, "coin" | "network">): string {
  return `${coin}:${network}`.toUpperCase();
}

export const isSameAsset = (a: SwapAsset, b: SwapAsset) => assetKey(a) === assetKey(b);

export function findAssetByKey(key: string, assets: readonly SwapAsset[]): SwapAsset | null {
  return assets.find((asset) => assetKey(asset) === key.toUpperCase()) ?? null;
}

export function findCuratedAsset(
  coin: string,
  network: string,
  assets = externalAssets(),
): SwapAsset | null {
  return findAssetByKey(assetKey({ coin, network }), assets);
}

/** The network's common name, which is that of its own coin. "" for a network whose coin has another code. */
export function networkName(network: string): string {
  return findAssetByKey(assetKey({ coin: network, network }), CURATED_EXTERNAL_ASSETS)?.name ?? "";
}

/** Such a pair is swapped on the Zano network itself; providers make every other swap. */
export function isNativePair(a: SwapAsset, b: SwapAsset): boolean {
  return isNative(a) && isNative(b);
}

/** Neither coin has to be the page's own: the user then pays from a wallet elsewhere. */
export function isPairSelectable(a: SwapAsset | null, b: SwapAsset | null): boolean {
  if (!a || !b || isSameAsset(a, b)) return false;
  return isNativePair(a, b) || !(isWrappedOnly(a) || isWrappedOnly(b));
}

/**
 * The bridge doesn't say which of its tokens are stablecoins. One that is missed here is still listed under its
 * network.
 */
function looksStable({ ticker, name }: SwapAsset): boolean {
  return STABLE_TICKER.test(ticker) || STABLE_NAME.test(name);
}
