// The accounts of the open wallet's phrase, and which of them the page shows.
import { $ } from "../../lib/ui/dom.js";
import { isUnlocked, onSessionChange } from "../state.js";
import { switchView } from "../views.js";

export function initAccounts(): void {
  $("navAccounts").addEventListener("click", () => switchView("accounts"));
  onSessionChange(() => {
    $("navAccounts").hidden = !isUnlocked();
  });
}
