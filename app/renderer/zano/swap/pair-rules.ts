// The pairs on the Zano page: any two assets, unless one that can't leave the Zano network would have
// to.
import { QUSD_ASSET_ID, ZANO_ASSET_ID } from "../../../contract/zano-assets.js";
import { readItem, writeItem } from "../../lib/page/page-storage.js";
import {
  assetKey,
  externalAssets,
  findAssetByKey,
  isNativePair,
  isPairSelectable,
  isSameAsset,
} from "../../lib/swap/asset-catalogue.js";
import { createAssetPicker, type PickerConstraints } from "../../lib/swap/asset-picker.js";
import {
  isNative,
  isWrappedOnly,
  NATIVE_ZANO_ASSETS,
  type SwapAsset,
} from "../../lib/swap/swap-assets.js";
import type { AssetPair, PairRules, PairSide } from "../../lib/swap-view/form/pair-rules.js";
import { state } from "../state.js";
import { getKnownPairs } from "./pairs.js";

const PAIR_KEY = "qw_unified_swap_pair_v1";
const DEFAULT_PAIR: AssetPair = { from: findNative(QUSD_ASSET_ID), to: findNative(ZANO_ASSET_ID) };
const PICKER_TITLES: Record<PairSide, string> = { from: "You send", to: "You receive" };

export function createPairRules(): PairRules {
  const pickers: Partial<Record<PairSide, ReturnType<typeof createAssetPicker>>> = {};
  let onPicked: (asset: SwapAsset) => void;

  const makePicker = (side: PairSide) =>
    createAssetPicker({
      title: PICKER_TITLES[side],
      pinned: [{ label: "Zano Network", items: NATIVE_ZANO_ASSETS, accent: "zano" }],
      items: externalAssets,
      onSelect: (asset) => onPicked(asset),
    });

  return {
    restore: () => readPair() ?? DEFAULT_PAIR,
    save({ from, to }) {
      writeItem(PAIR_KEY, JSON.stringify({ from: assetKey(from), to: assetKey(to) }));
    },
    getDirection({ from, to }) {
      // The user of a view-only wallet can still pay a deposit, from the wallet that has the keys.
      if (isNative(from)) return state.isViewOnly && !isNative(to) ? "through" : "out";
      return isNative(to) ? "in" : "through";
    },
    pick,
    /** The swap server may offer a pair in one direction only. */
    canTurnAround({ from, to }) {
      const { pairsIndex } = getKnownPairs();
      return !isNativePair(from, to) || pairsIndex.get(to.ticker)?.has(from.ticker) === true;
    },
    choose(pair, side, onPick) {
      onPicked = onPick;
      pickers[side] ??= makePicker(side);
      pickers[side].open(constrain(pair, side));
    },
  };
}

/** Returns null if one of the assets isn't in the catalogue, or not there yet. */
function readPair(): AssetPair | null {
  try {
    const kept = JSON.parse(readItem(PAIR_KEY)) as Record<PairSide, string>;
    const [from, to] = [findAsset(kept.from), findAsset(kept.to)];
    return from && to && isPairSelectable(from, to) ? { from, to } : null;
  } catch {
    return null;
  }
}

function pick(pair: AssetPair, side: PairSide, asset: SwapAsset): AssetPair {
  const otherSide = opposite(side);
  const other = pair[otherSide];
  if (isSameAsset(asset, other)) return { from: pair.to, to: pair.from };
  const isPossible = isPairSelectable(asset, other);
  return { ...pair, [side]: asset, [otherSide]: isPossible ? other : DEFAULT_PAIR.to };
}

/** The choices for one side depend on the asset on the other side. */
function constrain(pair: AssetPair, side: PairSide): PickerConstraints {
  const other = pair[opposite(side)];
  const options = { selectedKey: assetKey(pair[side]), excludeKeys: new Set([assetKey(other)]) };
  if (isWrappedOnly(other)) {
    const disabledReason = `${other.ticker} only swaps against Zano-network assets`;
    return { ...options, nativeOnly: true, disabledReason };
  }
  if (isNative(other)) return options;
  const disabledReason = `${other.ticker} can't swap against Zano-only wrapped assets`;
  return { ...options, hideWrapped: true, disabledReason };
}

const opposite = (side: PairSide): PairSide => (side === "from" ? "to" : "from");

function findAsset(key: string): SwapAsset | null {
  return findAssetByKey(key, [...NATIVE_ZANO_ASSETS, ...externalAssets()]);
}

function findNative(assetId: string): SwapAsset {
  return NATIVE_ZANO_ASSETS.find((asset) => asset.assetId === assetId)!;
}
