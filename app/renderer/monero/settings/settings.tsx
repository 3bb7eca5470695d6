/*
 * Lays out the Settings view from shared cards and rows, and supplies the Monero texts for them.
 * It keeps no state and attaches no handlers of its own. Other modules find its elements by id:
 * `showOwnRows` in the settings setup, for example, enables or disables `btnSettingsRescanWallet`.
 * An id changed here must therefore be changed there too, and the compiler won't point out a
 * mismatch.
 */
import { NodeCard } from "../../lib/nodes/node-choice.js";
import { AppVersionRow } from "../../lib/page/app-version-row.js";
import { SecurityRows } from "../../lib/settings/security-rows.js";
import { ActionRow } from "../../lib/settings/settings.js";
import { WalletActions } from "../../lib/settings/wallet-actions.js";
import { View } from "../../lib/ui/view.js";

/**
 * Only the wording of the seed row. The seed itself never passes through this view.
 */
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
          text="Re-read the blockchain from a block that you choose to recover missing funds. This can take a while."
        />
      </WalletActions>
      <div class="card">
        <SecurityRows />
      </div>
      <NodeCard
        auto={{
          title: "Auto-select fastest node",
          text: "Connect to the node that answers first. Turn this off to choose one yourself.",
        }}
        list={{
          id: "nodeSelect",
          label: "Monero node",
          hint: "Your wallet reads the chain from it. It never sees your keys.",
        }}
        custom={{ label: "Custom node", hint: "Use your own node, or one that is not listed." }}
      />
      <p id="settingsLog" class="messageLine" role="status" />
    </View>
  );
}
