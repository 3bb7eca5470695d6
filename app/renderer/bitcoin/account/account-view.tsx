import { RefreshButton } from "../../lib/history/history-controls.js";
import { Pager } from "../../lib/history/pager.js";
import { PaymentButtons } from "../../lib/page/payment-buttons.js";
import { EmptyRestore } from "../../lib/seed/empty-restore.js";
import { Card } from "../../lib/ui/card.js";
import { View } from "../../lib/ui/view.js";

export function AccountView() {
  return (
    <View name="account" title="Account" actions={<PaymentButtons />}>
      <EmptyRestore />
      <ul id="balances" class="balances" aria-label="Balances" />
      <Card title="History" isFlush actions={<RefreshButton id="btnRefresh" />}>
        <div id="btcRecordsNoticeHistory" class="notice" role="status" hidden />
        <ul id="historyList" />
        <Pager />
      </Card>
    </View>
  );
}
