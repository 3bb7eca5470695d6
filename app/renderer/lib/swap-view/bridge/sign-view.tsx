import type { SwapOrder } from "../../swap/order/order.js";

/** The card while an outside wallet signs: which prompts came, which are done, and what they cost. */
export function SignView(props: { order: SwapOrder; onLeave: () => void }) {
  void props;
  return null;
}
