import type { ComponentChildren } from "preact";

interface SwapCardProps {
  /** A swap within the wallet's own network. */
  isInner?: boolean;
  /** At the end of the header: the rate type, or who carries out the order. */
  beside?: ComponentChildren;
  /** Disables all controls. */
  isHeld?: boolean;
  /** Two parts side by side, or four in two rows. */
  children: ComponentChildren;
}

/** What the Swap view's card holds, from the form to the result. */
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
