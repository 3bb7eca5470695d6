import { AutoNodeRow } from "../../lib/nodes/auto-node.js";
import { AppVersionRow } from "../../lib/page/app-version-row.js";
import { PhraseWalletActions } from "../../lib/phrase-wallet/phrase-wallet-actions.js";
import { AutoLockRow, RememberAddressesRow } from "../../lib/settings/security-rows.js";
import { SettingsRow } from "../../lib/settings/settings.js";
import { SelectField, TextField } from "../../lib/ui/fields.js";
import { View } from "../../lib/ui/view.js";

export function SettingsView() {
  return (
    <View name="settings" title="Settings">
      <div class="card">
        <AppVersionRow />
        <SettingsRow
          title={
            <>
              Connection <span id="settingsConnectionNet" class="chip" hidden />
            </>
          }
          text="Electrum server and current block height."
        >
          <span id="settingsConnectionInfo" class="figures">
            —
          </span>
        </SettingsRow>
      </div>
      <PhraseWalletActions chain="bitcoin" />
      <div class="card">
        <AutoLockRow />
        <RememberAddressesRow />
      </div>
      <ServerCard />
      <p id="settingsLog" class="messageLine" role="status" />
    </View>
  );
}

function ServerCard() {
  return (
    <div class="card">
      <AutoNodeRow
        title="Auto-select fastest server"
        text="Automatically connect to the lowest-latency Electrum server at startup. When on, the server choice below is managed for you."
      />
      <div class="row cardBody">
        <SelectField id="serverSelect" label="Electrum server" />
        <p class="hint">
          Choose the remote Electrum server this lite wallet connects to. It only ever sees script
          hashes, never your keys.
        </p>
        <TextField
          id="customNode"
          label="Custom server"
          class="mono"
          placeholder="host:port"
          hint="Use a host:port address if your preferred Electrum server is not listed (TLS required)."
          messageId="customNodeMessage"
          actions={
            <button id="btnSaveSettings" class="button compact" type="button">
              Save
            </button>
          }
        />
      </div>
    </div>
  );
}
