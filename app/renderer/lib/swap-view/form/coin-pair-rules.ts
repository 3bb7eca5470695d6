// The pairs of a page whose wallet holds one asset, or a few on one network. One of these is always on one
// side, and whatever it is swapped for is on the other.
import { type Chain, NETWORKS } from "../../../../contract/networks.js";
import { readItem, writeItem } from "../../page/page-storage.js";
import {
  assetKey,
  externalAssets,
  findAssetByKey,
  isSameAsset,
} from "../../swap/asset-catalogue.js";
import { createAssetPicker } from "../../swap/asset-picker.js";
import { PINNED_ZANO_ASSETS, type SwapAsset } from "../../swap/swap-assets.js";
import type { AssetPair, PairRules, PairSide } from "./pair-rules.js";

const QUSD = PINNED_ZANO_ASSETS.find(({ coin }) => coin === "QUSD")!;

/** `assets` are those that the wallet holds, starting with the network's own coin. */
export function createCoinPairRules(chain: Chain, assets: readonly SwapAsset[]): PairRules {
  const storageKeys = {
    direction: `qw_${chain}_external_swap_direction_v1`,
    counterpart: `qw_${chain}_swap_asset_v1`,
    own: `qw_${chain}_swap_own_asset_v1`,
  };
  const own = assets.map((asset) => ({ ...asset, isOwn: true }));
  const coin = own[0]!;
  let picker: ReturnType<typeof createAssetPicker> | undefined;
  let takePick: (asset: SwapAsset) => void;

  const listCounterparts = () => externalAssets().filter((asset) => asset.coin !== coin.coin);

  function isOwnFirst({ from, to }: AssetPair): boolean {
    if (from.isOwn || to.isOwn) return from.isOwn === true;
    return own.some((asset) => isSameAsset(asset, from));
  }

  function join(ownAsset: SwapAsset, counterpart: SwapAsset, isOut: boolean): AssetPair {
    const other = isSameAsset(ownAsset, counterpart) ? QUSD : counterpart;
    return isOut ? { from: ownAsset, to: other } : { from: other, to: ownAsset };
  }

  function split(pair: AssetPair) {
    const isOut = isOwnFirst(pair);
    const [ownSide, counterpart] = isOut ? [pair.from, pair.to] : [pair.to, pair.from];
    return {
      isOut,
      counterpart,
      ownAsset: own.find((asset) => isSameAsset(asset, ownSide)) ?? coin,
    };
  }

  function restore(): AssetPair {
    const offered = [...PINNED_ZANO_ASSETS, ...listCounterparts()];
    const counterpart = findAssetByKey(readItem(storageKeys.counterpart), offered) ?? QUSD;
    const ownAsset = findAssetByKey(readItem(storageKeys.own), own) ?? coin;
    return join(ownAsset, counterpart, readItem(storageKeys.direction) !== "in");
  }

  function save(pair: AssetPair): void {
    const { isOut, ownAsset, counterpart } = split(pair);
    writeItem(storageKeys.direction, isOut ? "out" : "in");
    writeItem(storageKeys.counterpart, assetKey(counterpart));
    if (own.length > 1) writeItem(storageKeys.own, assetKey(ownAsset));
  }

  /**
   * Picking one of the wallet's own assets puts it on that side. Picking any other asset moves the wallet's own
   * to the opposite side.
   */
  function pick(pair: AssetPair, side: PairSide, asset: SwapAsset): AssetPair {
    const { ownAsset, counterpart } = split(pair);
    const isOwn = asset.isOwn || isSameAsset(asset, ownAsset);
    const picked = own.find((candidate) => isSameAsset(candidate, asset)) ?? ownAsset;
    return isOwn
      ? join(picked, counterpart, side === "from")
      : join(ownAsset, asset, side === "to");
  }

  function choose(pair: AssetPair, side: PairSide, onPick: (asset: SwapAsset) => void): void {
    takePick = onPick;
    picker ??= createAssetPicker({
      title: "Select asset",
      pinned: [
        { label: `${NETWORKS[chain].name} Network`, items: own, accent: chain },
        { label: "Zano Network", items: PINNED_ZANO_ASSETS, accent: "zano" },
      ],
      items: listCounterparts,
      onSelect: (asset) => takePick(asset),
    });
    picker.open({ selectedKey: assetKey(pair[side]) });
  }

  return {
    restore,
    save,
    getDirection: (pair) => (isOwnFirst(pair) ? "out" : "in"),
    pick,
    canTurnAround: () => true,
    choose,
  };
}
