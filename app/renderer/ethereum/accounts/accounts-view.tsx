import { View } from "../../lib/ui/view.js";

export function AccountsView() {
  return (
    <View name="accounts" title="Accounts">
      <ul id="accountsListEth" aria-label="Accounts" />
    </View>
  );
}
