// Which pairs a page's swap form offers. The pages of one coin keep it on one side; Zano's takes any two assets.
import type { SwapAsset } from "../../swap/swap-assets.js";

export interface AssetPair {
  from: SwapAsset;
  to: SwapAsset;
}

/** The side of an asset. */
export type PairSide = keyof AssetPair;

/** "out" when the wallet pays the deposit, "in" when it gets the payout, "through" when neither. */
export type SwapDirection = "out" | "in" | "through";

export interface PairRules {
  /** The last pair that was chosen, or the page's own. Asked again when the catalogue has grown. */
  restore: () => AssetPair;
  save: (pair: AssetPair) => void;
  getDirection: (pair: AssetPair) => SwapDirection;
  /** The pair after a pick. An amount stays with its asset when the pair merely turns around. */
  pick: (pair: AssetPair, side: PairSide, asset: SwapAsset) => AssetPair;
  canTurnAround: (pair: AssetPair) => boolean;
  /** Opens the page's asset picker for one side. */
  choose: (pair: AssetPair, side: PairSide, onPick: (asset: SwapAsset) => void) => void;
}
