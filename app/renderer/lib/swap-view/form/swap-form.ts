// The swap form: what the user has typed, the quotes for it, and whether it can start.
import { loadBridgePayoutAssets } from "../../swap/providers.js";
import { loadOwnTokens } from "../../swap/token-contracts.js";
import type { ResultFigures } from "../order/figures.js";
import type { SwapFormActions, SwapFormFigures } from "./figures.js";
import { createFormActions } from "./form-actions.js";
import { emptyForm, type FilledSwap, fillForm } from "./form-state.js";
import { createFormStore, type FormStoreOptions } from "./form-store.js";
import { type PlaceOrder, startSwap } from "./start-swap.js";

export interface SwapFormOptions extends FormStoreOptions {
  start: PlaceOrder;
}

export interface SwapForm {
  getFigures: () => SwapFormFigures;
  /** The result of a swap within the wallet's own network, until the form is emptied. */
  getResult: () => ResultFigures | null;
  actions: SwapFormActions;
  /** Call this when the Swap view opens: it loads prices, fees and limits. */
  opened: () => void;
  /** Empties everything but the pair and its settings. */
  reset: () => void;
  /** Fills in a whole swap, as soon as none is being made. */
  fill: (swap: FilledSwap) => void;
}

export function createSwapForm({ start, ...options }: SwapFormOptions): SwapForm {
  const { page } = options;
  const form = createFormStore(options);

  /** The saved pair may contain an asset that only the stablecoin's bridge offers. */
  async function restorePair(): Promise<void> {
    await loadBridgePayoutAssets();
    if (!form.getState().text) form.setPair(page.pairs.restore());
  }

  return {
    getFigures: form.getFigures,
    getResult: () => form.getState().result ?? null,
    actions: {
      ...createFormActions(page, form),
      start: () => void startSwap(page, form, start),
    },
    opened() {
      form.renew();
      void restorePair();
      void loadOwnTokens();
    },
    reset: () => form.update(emptyForm(form.getState())),
    fill: (swap) => form.changeLater((state) => fillForm(state, swap)),
  };
}
