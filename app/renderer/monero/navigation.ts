// What the sidebar has only for Monero.
import { $ } from "../lib/ui/dom.js";
import { loadAccounts } from "./accounts/accounts.js";
import { isUnlocked, onSessionChange, state } from "./state.js";
import { switchView } from "./views.js";

export function initNavigation(): void {
  $("navWallet").addEventListener("click", () => switchView("wallet"));
  $("navAccount").addEventListener("click", () => {
    // The wallet program would answer only after the scan.
    if (isUnlocked() && !state.program.isScanning) loadAccounts().catch(() => {});
  });
  onSessionChange(() => {
    $("navWallet").hidden = !isUnlocked();
  });
}
