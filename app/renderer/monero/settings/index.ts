/*
 * Binds the shared settings code to the Monero engine and session, and adds this page's own rows:
 * the rescan button, disabled unless a wallet is unlocked, and the node settings.
 */
import { initWalletSettings } from "../../lib/settings/wallet-settings.js";
import { $ } from "../../lib/ui/dom.js";
import { initNodeSettings, showNodeSettings } from "../nodes/node-settings.js";
import { isUnlocked, session } from "../state.js";
import { onViewShown, switchView } from "../views.js";

export function initSettings(): void {
  initWalletSettings({
    engine: monero,
    session,
    switchView,
    onViewShown,
    showOwnRows(config) {
      $("btnSettingsRescanWallet").toggleAttribute("disabled", !isUnlocked());
      showNodeSettings(config);
    },
  });
  initNodeSettings();
}
