import { initWalletSettings, tellInSettings } from "../../lib/settings/wallet-settings.js";
import { session } from "../state.js";
import { onViewShown, switchView } from "../views.js";
import { initServers, probeServers, showServers } from "./servers.js";

export function initSettings(): void {
  initWalletSettings({
    engine: bitcoin,
    session,
    switchView,
    onViewShown,
    showOwnRows(config) {
      showServers(config);
      probeServers();
    },
  });
  initServers(tellInSettings);
}
