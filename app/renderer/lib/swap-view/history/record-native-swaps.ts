// Swaps within the wallet's own network have no order that would be saved: the history gets them once they are sent.
import { swapHistoryEntryId } from "../../swap/history-entry.js";
import type { SwapOrderStore } from "../../swap/order-store.js";
import type { InnerEnd, InnerSwaps } from "../form/inner-swaps.js";

export function recordNativeSwaps(inner: InnerSwaps, { history }: SwapOrderStore): InnerSwaps {
  /** Never fails: the swap stands without its entry. */
  async function recordNativeSwapHistory(end: InnerEnd): Promise<void> {
    if (end.outcome !== "sent") return;
    await history.upsert({
      id: swapHistoryEntryId("native", end.txId),
      kind: "native",
      provider: inner.provider.id,
      fromText: end.sent,
      toText: end.received,
      status: "success",
      txId: end.txId,
      explorerUrl: end.explorerUrl,
    });
  }

  return {
    ...inner,
    async swap(...press) {
      const end = await inner.swap(...press);
      await recordNativeSwapHistory(end);
      return end;
    },
  };
}
