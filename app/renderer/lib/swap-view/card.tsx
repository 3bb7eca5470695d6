import type { ComponentChildren } from "preact";

interface SwapCardProps {
  title?: string;
  /** At the end of the header: the rate type, or who carries out the order. */
  beside?: ComponentChildren;
  /** Disables all controls. */
  isHeld?: boolean;
  /** Two parts side by side, or four in two rows. */
  children: ComponentChildren;
}

/** What the Swap view's card holds, from the form to the result. */
export function SwapCard({ title = "Cross-chain Swap", beside, isHeld, children }: SwapCardProps) {
  return (
    <fieldset disabled={isHeld}>
      <header class="cardHeader swapHeader">
        <h2>{title}</h2>
        {beside}
      </header>
      <div class="swapParts">{children}</div>
    </fieldset>
  );
}
