import { PaymentButtons } from "../lib/page/payment-buttons.js";
import { EmptyRestore } from "../lib/seed/empty-restore.js";
import { View } from "../lib/ui/view.js";
import { BalancesCard } from "./balances/balances-card.js";
import { HistoryCard } from "./history/history-card.js";

export function AccountView() {
  return (
    <View name="account" title="Account" actions={<PaymentButtons />}>
      <EmptyRestore />
      <BalancesCard />
      <HistoryCard />
    </View>
  );
}
