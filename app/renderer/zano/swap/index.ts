// The Zano page's Swap view.
import { startSwapView, type StartedSwapView } from "../../lib/swap-view/start-swap-view.js";
import { onViewShown, switchView } from "../views.js";
import { depositPayer } from "./deposit-payer.js";
import { createInnerSwaps } from "./inner-swaps.js";
import { outsideBridgeSigner } from "./outside-signer.js";
import { createPairRules } from "./pair-rules.js";
import { swapWallet, WAY_TO_ZANO } from "./swap-wallet.js";

let swapView: StartedSwapView | undefined;

export function initSwap(): void {
  swapView = startSwapView(
    {
      chain: "zano",
      storageKey: "zuderud_eviduv_swaps",
      restsWhileLocked: true,
      pairs: createPairRules(),
      wallet: swapWallet,
      payer: depositPayer,
      inner: createInnerSwaps(),
      bridgeSigner: outsideBridgeSigner,
    },
    onViewShown,
  );
}

/** Called for a wallet without any ZANO. It can't even pay the fee of a swap on the Zano chain. */
export function showWaysToZano(): void {
  switchView("swap");
  void swapView?.fill({ ...WAY_TO_ZANO, amount: "", payoutAddress: "" });
}
