// The Zano page's Swap view.
import { ZANO_ASSET_ID } from "../../../contract/zano-assets.js";
import { BTC_ASSET, NATIVE_ZANO_ASSETS } from "../../lib/swap/swap-assets.js";
import { startSwapView, type StartedSwapView } from "../../lib/swap-view/start-swap-view.js";
import { onViewShown, switchView } from "../views.js";
import { depositPayer } from "./deposit-payer.js";
import { createInnerSwaps } from "./inner-swaps.js";
import { outsideBridgeSigner } from "./outside-signer.js";
import { createPairRules } from "./pair-rules.js";
import { swapWallet } from "./swap-wallet.js";

const ZANO = NATIVE_ZANO_ASSETS.find(({ assetId }) => assetId === ZANO_ASSET_ID)!;

let swapView: StartedSwapView | undefined;

export function initSwap(): void {
  swapView = startSwapView(
    {
      chain: "zano",
      storageKey: "zuderud_eviduv_swaps",
      restsWhileLocked: true,
      wheelStep: 0.1,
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
  void swapView?.fill({ from: BTC_ASSET, to: ZANO, amount: "", payoutAddress: "" });
}
