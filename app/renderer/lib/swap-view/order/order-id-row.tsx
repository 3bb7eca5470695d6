import { copyText } from "../../ui/copy-text.js";
import type { SummaryRow } from "../../ui/summary.js";

/** Returns no row for an order that has no id yet. */
export function orderIdRow(orderId: string): SummaryRow[] {
  if (!orderId) return [];
  const value = (
    <>
      <span id="extOrderId" class="mono">
        {orderId}
      </span>{" "}
      <button
        id="btnExtCopyOrderId"
        class="button compact"
        type="button"
        onClick={({ currentTarget }) => void copyText(orderId, currentTarget)}
      >
        Copy
      </button>
    </>
  );
  return [{ label: "Order ID", value }];
}
