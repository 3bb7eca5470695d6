// Puts swaps within the wallet's own network into the history. They have no order that would be saved, so this
// happens right before they are handed over: the history then also has those whose replies are lost.
import { swapHistoryEntryId, UNKNOWN_STATUS } from "../../swap/history-entry.js";
import type { SwapOrderStore } from "../../swap/order-store.js";
import type { InnerSwaps } from "../form/inner-swaps.js";

/** Never rejects because of the history: a swap is valid without its entry. */
export function recordNativeSwaps(inner: InnerSwaps, { history }: SwapOrderStore): InnerSwaps {
  return {
    ...inner,
    async swap(pair, amount, shown, report) {
      const id = swapHistoryEntryId("native", crypto.randomUUID());
      const end = await inner.swap(pair, amount, shown, report, async (swap) => {
        const { walletFile, sent, received } = swap;
        await history.upsert({
          id,
          kind: "native",
          provider: inner.provider.id,
          walletFile,
          fromText: sent,
          toText: received,
          status: UNKNOWN_STATUS,
        });
      });
      if (end.outcome === "stopped" && history.get(id)) await history.remove(id);
      if (end.outcome === "sent") {
        const { txId, explorerUrl } = end;
        await history.upsert({ id, status: "success", txId, explorerUrl });
      }
      return end;
    },
  };
}

/** Returns whether any swap with a lost reply was found in the wallet's history. */
export async function settleLostSwaps(
  inner: InnerSwaps,
  { history }: SwapOrderStore,
): Promise<boolean> {
  const found = await inner.findLost(history.list);
  for (const swap of found) await history.upsert({ ...swap, status: "success" });
  return found.length > 0;
}
