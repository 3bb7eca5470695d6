import { initWalletSettings, tellInSettings } from "../../lib/settings/wallet-settings.js";
import { isUnlocked } from "../state.js";
import { onViewShown, switchView } from "../views.js";
import { initServers, probeServers, showServers } from "./servers.js";

export function initSettings(): void {
  initWalletSettings({
    engine: bitcoin,
    isUnlocked,
    switchView,
    onViewShown,
    showOwnRows(config) {
      showServers(config);
      probeServers();
    },
  });
  initServers(tellInSettings);
}
