import type { ComponentChildren } from "preact";

interface SwapCardProps {
  /** Whether the swap stays within the wallet's own network. */
  isInner?: boolean;
  /** Shown at the end of the header: the rate type, or the service that carries out the order. */
  beside?: ComponentChildren;
  /** Disables all controls. */
  isHeld?: boolean;
  /** Two parts side by side, or four in two rows. */
  children: ComponentChildren;
}

/** The content of the Swap view's card, from the form to the result. */
export function SwapCard({ isInner, beside, isHeld, children }: SwapCardProps) {
  return (
    <fieldset disabled={isHeld}>
      <header class="cardHeader swapHeader">
        <h2>{isInner ? "On-chain Swap" : "Cross-chain Swap"}</h2>
        {beside}
      </header>
      <div class="swapParts">{children}</div>
    </fieldset>
  );
}
