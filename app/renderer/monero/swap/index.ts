// The Monero page's Swap view.
import { XMR_ASSET } from "../../lib/swap/swap-assets.js";
import { createCoinPairRules } from "../../lib/swap-view/form/coin-pair-rules.js";
import { startSwapView } from "../../lib/swap-view/start-swap-view.js";
import { onViewShown } from "../views.js";
import { depositPayer } from "./deposit-payer.js";
import { swapWallet } from "./swap-wallet.js";

/**
 * The swap form reads the account through `swapWallet`, and deposits are paid through
 * `depositPayer`. Keep the storage key as it is, since swaps stored under it wouldn't be found
 * under another.
 */
export function initSwap(): void {
  startSwapView(
    {
      chain: "monero",
      storageKey: "zuderud_eviduv_monero_swaps",
      pairs: createCoinPairRules("monero", [XMR_ASSET]),
      wallet: swapWallet,
      payer: depositPayer,
    },
    onViewShown,
  );
}
