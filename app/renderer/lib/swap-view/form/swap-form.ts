// The swap form: what the user has typed, the quotes for it, and whether it can start.
import type { SwapPage } from "../page.js";
import type { SwapChoice, SwapFormActions, SwapFormFigures } from "./figures.js";
import type { AssetPair, SwapDirection } from "./pair-rules.js";

export interface SwapFormOptions {
  page: SwapPage;
  /**
   * Settles once the order is on the card, or the user has backed out. Fails with a sentence for the user, which
   * the form shows.
   */
  start: (choice: SwapChoice) => Promise<void>;
  /** Some figure has changed. */
  onChange: () => void;
}

export interface SwapForm {
  getFigures: () => SwapFormFigures;
  actions: SwapFormActions;
  getPair: () => AssetPair & { direction: SwapDirection };
  /** The Swap view has opened: prices, fees and limits are asked for. */
  opened: () => void;
  /** Empties all but the pair and its settings. */
  reset: () => void;
  /** A swap that another page hands over. */
  fill: (swap: AssetPair & { amount: string; payoutAddress: string }) => void;
}

export function createSwapForm(options: SwapFormOptions): SwapForm {
  void options;
  throw new Error("not built");
}
