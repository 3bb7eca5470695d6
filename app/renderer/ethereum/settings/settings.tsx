import { AppVersionRow } from "../../lib/page/app-version-row.js";
import { PhraseWalletActions } from "../../lib/phrase-wallet/phrase-wallet-actions.js";
import { SecurityRows } from "../../lib/settings/security-rows.js";
import { SwitchRow } from "../../lib/settings/settings.js";
import { View } from "../../lib/ui/view.js";

export function SettingsView() {
  return (
    <View name="settings" title="Settings">
      <div class="card">
        <AppVersionRow />
      </div>
      <PhraseWalletActions chain="ethereum" />
      <div class="card">
        <SecurityRows>
          <SwitchRow
            id="spamFilterToggle"
            title="Token spam filter"
            text="Leave transfers of tokens that aren't on your token list out of the history. Scammers send such tokens to lure you to their sites."
            noteId="spamFilterNote"
          />
        </SecurityRows>
      </div>
      <p id="settingsLog" class="messageLine" role="status" />
    </View>
  );
}
