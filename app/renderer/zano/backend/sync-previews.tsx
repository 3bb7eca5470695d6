// Transfers that the wallet program finds while it opens, shown until the history can be read.
import { render } from "preact";
import type { SyncPreviewTx } from "../../../contract/records/zano.js";
import { HistoryRow } from "../../lib/history/history-row.js";
import { $ } from "../../lib/ui/dom.js";
import { renderHistoryModels } from "../history/rows.js";
import { state } from "../state.js";

/** Never replaces the real history. */
export function renderSyncPreviews(previews: SyncPreviewTx[]): void {
  const list = $("history");
  if (state.historyInitialized) return;
  const rows = previews.map((preview) => <Preview {...preview} />).reverse();
  render(
    <>
      <li class="syncBanner hint emptyState">
        Scanning blockchain — previewing discovered transactions…
      </li>
      {rows}
    </>,
    list,
  );
}

export function clearSyncPreviews(): void {
  if ($("history").querySelector(".syncBanner")) renderHistoryModels([]);
}

function Preview({ direction, amount, height }: SyncPreviewTx) {
  return (
    <HistoryRow
      direction={direction}
      title={direction === "in" ? "Received" : "Sent"}
      status="Syncing"
      tone="warning"
      amount={amount ? `${amount} ZANO` : "—"}
      time={`height ${height.toLocaleString("en-US")}`}
    />
  );
}
