// The Ethereum page's Swap view.
import { findCuratedAsset } from "../../lib/swap/asset-catalogue.js";
import { createCoinPairRules } from "../../lib/swap-view/form/coin-pair-rules.js";
import { startSwapView, type StartedSwapView } from "../../lib/swap-view/start-swap-view.js";
import { onViewShown, switchView } from "../views.js";
import { ownBridgeSigner } from "./bridge-signer.js";
import { depositPayer } from "./deposit-payer.js";
import { applyPendingSwapIntent } from "./swap-intent.js";
import { swapWallet } from "./swap-wallet.js";

const OWN_ASSETS = ["ETH", "USDT", "USDC"].map((coin) => findCuratedAsset(coin, "ETH")!);

let swapView: StartedSwapView | undefined;

export function initSwap(): void {
  swapView = startSwapView(
    {
      chain: "ethereum",
      storageKey: "zuderud_eviduv_ethereum_swaps",
      pairs: createCoinPairRules("ethereum", OWN_ASSETS),
      wallet: swapWallet,
      payer: depositPayer,
      bridgeSigner: ownBridgeSigner,
    },
    onViewShown,
  );
}

/** A swap handed over by the Zano page waits for the wallet that should pay it. */
export function takeOverSwap(): void {
  if (swapView) void applyPendingSwapIntent(swapView, () => switchView("swap"));
}
