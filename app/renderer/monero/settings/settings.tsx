import { AppVersionRow } from "../../lib/page/app-version-row.js";
import { AutoLockRow, RememberAddressesRow } from "../../lib/settings/security-rows.js";
import { ActionRow } from "../../lib/settings/settings.js";
import { WalletActions } from "../../lib/settings/wallet-actions.js";
import { View } from "../../lib/ui/view.js";

const SEED = {
  title: "Show seed & keys",
  text: "Write them down and keep them offline. Whoever has them has your funds.",
};

export function SettingsView() {
  return (
    <View name="settings" title="Settings">
      <div class="card">
        <AppVersionRow />
      </div>
      <WalletActions seed={SEED} backup="a Monero wallet from its 25-word seed phrase">
        <ActionRow
          id="btnSettingsRescanWallet"
          title="Rescan wallet"
          text="Re-read the blockchain from the start of this wallet’s history to recover missing funds. This can take a while."
        />
      </WalletActions>
      <div class="card">
        <AutoLockRow />
        <RememberAddressesRow />
      </div>
      <p id="settingsLog" class="messageLine" role="status" />
    </View>
  );
}
