/*
 * Lays out the transactions page as a single card, with the refresh button in its header and the
 * history list left empty between the unknown sends and the pager.
 */
import { RefreshButton } from "../../lib/history/history-controls.js";
import { Pager } from "../../lib/history/pager.js";
import { UnknownSends } from "../../lib/send/unknown-sends.js";
import { Card } from "../../lib/ui/card.js";
import { View } from "../../lib/ui/view.js";

export function HistoryView() {
  return (
    <View name="wallet" title="Transactions">
      <Card title="History" isFlush actions={<RefreshButton id="btnRefresh" />}>
        <UnknownSends />
        <ul id="historyList" />
        <Pager />
      </Card>
    </View>
  );
}
