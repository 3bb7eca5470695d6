// An order's card and the history of swaps, for the tests' page.
import { render } from "preact";
import type { SwapHistoryEntry } from "../../../../app/renderer/lib/swap/history-entry.js";
import { SwapHistory } from "../../../../app/renderer/lib/swap-view/history/swap-history.js";
import type { OrderFigures } from "../../../../app/renderer/lib/swap-view/order/figures.js";
import { OrderView } from "../../../../app/renderer/lib/swap-view/order/order-view.js";

/**
 * Collects the ids that the history passes to `onOpen`, in the order of the clicks. Nothing
 * empties it, so it grows for as long as the page lives.
 */
export const openedOrders: string[] = [];

/** Shows an order whose deposit is paid from another wallet. */
export function showOrder(address: string, memo = ""): void {
  // Only the address and the memo vary. The address is also the text of the QR code, so a new
  // address asks for a new code and an empty one leaves nothing to draw.
  const figures: OrderFigures = {
    provider: "Exolix",
    title: "Send the deposit",
    coin: { ticker: "BTC", icon: "" },
    amount: "0.05",
    ticker: "BTC",
    network: "Bitcoin",
    payBefore: "",
    deposit: {
      isOpen: true,
      canOpen: false,
      address,
      memo,
      altAddress: "",
      caution: "",
      qrText: address,
    },
    receives: "1 ETH",
    rate: "—",
    destination: { text: "—", address: "", network: "" },
    orderId: "ex5c0a9f21",
    status: { state: "active", message: "Waiting for deposit…", chip: null },
    payNote: "",
    leave: { label: "New swap", isEnabled: true },
  };
  const ignore = () => {};
  const actions = { pay: ignore, openDeposit: ignore, leave: ignore };
  // Rendering into the same body updates the view that is already there instead of starting a new
  // one, so a second call acts like a card that changes to another order.
  render(<OrderView figures={figures} actions={actions} />, document.body);
}

/** Shows the history; the network has rejected the transaction `failedTxId`. */
export function showHistory(
  entries: SwapHistoryEntry[],
  walletFile = "",
  failedTxId?: string,
): void {
  // `void` discards the new length that `push` returns.
  const history = (
    <SwapHistory
      walletFile={walletFile}
      entries={entries}
      hasInnerSwaps={false}
      findTrouble={(txId) => (txId === failedTxId ? "failed" : undefined)}
      onOpen={(orderId) => void openedOrders.push(orderId)}
    />
  );
  render(history, document.body);
}
