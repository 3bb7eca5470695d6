/*
 * Lays out the history card as an empty frame. `rows.tsx` fills the notice and the list, finding
 * them by these ids.
 */
import { RefreshButton } from "../../lib/history/history-controls.js";
import { Pager } from "../../lib/history/pager.js";
import { Card } from "../../lib/ui/card.js";

export function HistoryCard() {
  return (
    <Card title="History" isFlush actions={<RefreshButton id="btnRefresh" />}>
      <p id="historyNotice" class="historyNotice" role="status" hidden />
      <ul id="historyList" />
      <Pager />
    </Card>
  );
}
