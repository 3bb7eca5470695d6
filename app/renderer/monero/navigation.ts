// What the sidebar has only for Monero.
import { $ } from "../lib/ui/dom.js";
import { isUnlocked, onSessionChange } from "./state.js";
import { switchView } from "./views.js";

export function initNavigation(): void {
  $("navWallet").addEventListener("click", () => switchView("wallet"));
  onSessionChange(() => {
    $("navWallet").hidden = !isUnlocked();
  });
}
