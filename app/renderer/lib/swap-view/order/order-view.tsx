import type { OrderActions, OrderFigures, ResultFigures } from "./figures.js";

/** The two halves of the card while an order waits for its deposit or its payout. */
export function OrderView(props: { figures: OrderFigures; actions: OrderActions }) {
  void props;
  return null;
}

/** The card once the swap is complete. */
export function ResultView(props: { figures: ResultFigures; onNewSwap: () => void }) {
  void props;
  return null;
}
