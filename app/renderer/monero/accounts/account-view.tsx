/*
 * Lays out the account page as static markup with empty lists, which account-list.tsx finds by
 * their ids and fills.
 */
import { PaymentButtons } from "../../lib/page/payment-buttons.js";
import { EmptyRestore } from "../../lib/seed/empty-restore.js";
import { ScanBanner } from "../../lib/sync/scan-banner-markup.js";
import { Card } from "../../lib/ui/card.js";
import { View } from "../../lib/ui/view.js";

export function AccountView() {
  // Starts disabled, and renderAccounts enables it once accounts are loaded.
  const createButton = (
    <button id="btnCreateAccount" class="button compact" type="button" disabled>
      Create new account
    </button>
  );
  // The ids "balances" and "accountsList" must match those that account-list.tsx renders into.
  return (
    <View name="account" title="Account" actions={<PaymentButtons />}>
      <ScanBanner>The scan pauses while the wallet is locked.</ScanBanner>
      <EmptyRestore />
      <ul id="balances" class="balances" aria-label="Balance of all accounts" />
      <Card title="Accounts" isFlush actions={createButton}>
        <ul id="accountsList" aria-label="Accounts" />
      </Card>
    </View>
  );
}
