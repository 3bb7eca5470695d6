// A deposit to the stablecoin's bridge, which a wallet signs: it has an order on the card before the first
// signature, and keeps it as long as the deposit may be paid.
import type { SwapChoice } from "../form/figures.js";
import type { OrderCard } from "../order/order-card.js";
import type { SwapPage } from "../page.js";

export interface BridgeRuns {
  /** Settles once the deposit is on the card, or the user has backed out. Fails with a sentence for the user. */
  start: (choice: SwapChoice) => Promise<void>;
  /** The user leaves the card: a run that still signs ends. */
  abandon: () => void;
}

export function createBridgeRuns(options: { page: SwapPage; card: OrderCard }): BridgeRuns {
  void options;
  throw new Error("not built");
}
