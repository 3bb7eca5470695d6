// The parts of the sidebar that only Monero has.
import { $ } from "../lib/ui/dom.js";
import { loadAccounts } from "./accounts/accounts.js";
import { isUnlocked, state } from "./state.js";
import { switchView } from "./views.js";

export function initNavigation(): void {
  $("navWallet").addEventListener("click", () => switchView("wallet"));
  $("navAccount").addEventListener("click", () => {
    // During a scan, the wallet program would not answer until the end.
    if (isUnlocked() && !state.program.isScanning) loadAccounts().catch(() => {});
  });
}
