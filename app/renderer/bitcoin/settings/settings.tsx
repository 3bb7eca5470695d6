import { NodeCard } from "../../lib/nodes/node-choice.js";
import { AppVersionRow } from "../../lib/page/app-version-row.js";
import { PhraseWalletActions } from "../../lib/phrase-wallet/phrase-wallet-actions.js";
import { SecurityRows } from "../../lib/settings/security-rows.js";
import { SettingsRow } from "../../lib/settings/settings.js";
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
        <SecurityRows />
      </div>
      <NodeCard
        auto={{
          title: "Auto-select fastest server",
          text: "Automatically connect to the lowest-latency Electrum server at startup. Turn this off to choose a server yourself.",
        }}
        list={{
          id: "serverSelect",
          label: "Electrum server",
          hint: "Choose the remote Electrum server this lite wallet connects to. It only ever sees script hashes, never your keys.",
        }}
        custom={{
          label: "Custom server",
          hint: "Use a host:port address if your preferred Electrum server is not listed (TLS required).",
        }}
      />
      <p id="settingsLog" class="messageLine" role="status" />
    </View>
  );
}
