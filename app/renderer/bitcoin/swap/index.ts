// The Bitcoin page's Swap view.
import { BTC_ASSET } from "../../lib/swap/swap-assets.js";
import { createCoinPairRules } from "../../lib/swap-view/form/coin-pair-rules.js";
import { startSwapView } from "../../lib/swap-view/start-swap-view.js";
import { onViewShown } from "../views.js";
import { depositPayer } from "./deposit-payer.js";
import { initSwapWallet, swapWallet } from "./swap-wallet.js";

export function initSwap(): void {
  initSwapWallet();
  startSwapView(
    {
      chain: "bitcoin",
      storageKey: "zuderud_eviduv_bitcoin_swaps",
      pairs: createCoinPairRules("bitcoin", [BTC_ASSET]),
      wallet: swapWallet,
      payer: depositPayer,
    },
    onViewShown,
  );
}
