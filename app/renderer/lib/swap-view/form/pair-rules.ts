// The pairs that a page's swap form offers. The pages of a single coin keep it on one side; Zano's page accepts
// any two assets.
import type { SwapAsset } from "../../swap/swap-assets.js";

export interface AssetPair {
  from: SwapAsset;
  to: SwapAsset;
}

export type PairSide = keyof AssetPair;

/** "out" if the wallet pays the deposit, "in" if it gets the payout, "through" if neither. */
export type SwapDirection = "out" | "in" | "through";

export interface PairRules {
  /** The pair that was chosen last, or the page's default. Called again when the catalogue has grown. */
  restore: () => AssetPair;
  save: (pair: AssetPair) => void;
  getDirection: (pair: AssetPair) => SwapDirection;
  /** Returns the pair after a pick. If that merely reverses the pair, an amount stays with its asset. */
  pick: (pair: AssetPair, side: PairSide, asset: SwapAsset) => AssetPair;
  canTurnAround: (pair: AssetPair) => boolean;
  /** Opens the page's asset picker for one side. */
  choose: (pair: AssetPair, side: PairSide, onPick: (asset: SwapAsset) => void) => void;
}
