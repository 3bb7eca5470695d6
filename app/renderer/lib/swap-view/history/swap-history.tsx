import type { SwapOrderStore } from "../../swap/order-store.js";

export interface SwapHistoryProps {
  store: SwapOrderStore;
  /** Puts an order that is still open back on the card. */
  onOpen: (orderId: string) => void;
}

/** The swaps that were made on this page, the newest first. */
export function SwapHistory(props: SwapHistoryProps) {
  void props;
  return null;
}
