// Draws the external signer into a view of the tests' page.
import { type ComponentChild, render } from "preact";
import { findCuratedAsset } from "../../../../app/renderer/lib/swap/asset-catalogue.js";
import type { SwapOrder } from "../../../../app/renderer/lib/swap/order/order.js";
import { PINNED_ZANO_ASSETS } from "../../../../app/renderer/lib/swap/swap-assets.js";
import { SignView } from "../../../../app/renderer/lib/swap-view/bridge/sign-view.js";
import type { SwapFormFigures } from "../../../../app/renderer/lib/swap-view/form/figures.js";
import { SignerBar } from "../../../../app/renderer/zano/swap/signer-bar.js";

/**
 * Replacing the markup gives Preact a new container each time, so a second drawing mounts afresh
 * instead of updating the first. The card must be looked up after that replacement.
 */
function draw(content: ComponentChild): void {
  const main = document.querySelector("main")!;
  main.innerHTML =
    '<section class="view"><h1>Swap</h1><section class="card swapCard"></section></section>';
  render(content, main.querySelector(".card")!);
}

/**
 * Only the order varies between calls; the figures around it are fixed.
 */
export function drawOrder(order: SwapOrder): void {
  const figures = {
    provider: "DazodadOrozur",
    receives: "24.9 qUSD",
    destination: { address: "Zx1234567890", text: "Zx1234567890", network: "ZANO" },
    orderId: "ex5c0a9f21",
    leave: { label: "Start over", isEnabled: true },
  };
  draw(<SignView order={order} figures={figures} onLeave={() => {}} />);
}

export function drawBar(provider: string, canStart = true): void {
  // The cast lets a partial object stand for the form's figures, so a field that SignerBar starts
  // to read must be added here. The amount, assets and payout address reappear in the note that
  // the bar stores for the Ethereum page.
  const figures = {
    from: { asset: findCuratedAsset("USDT", "ETH"), amount: "25" },
    to: { asset: PINNED_ZANO_ASSETS.find(({ ticker }) => ticker === "qUSD") },
    payout: { kind: "wallet", address: "Zx1" },
    quotes: { rows: [{ provider, isSelected: true }] },
    start: { isEnabled: canStart },
  } as SwapFormFigures;
  draw(<SignerBar figures={figures} />);
}
