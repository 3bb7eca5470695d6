// The sidebar and the top bar: from view to view. What needs an open wallet shows only with one.
import { $ } from "../lib/ui/dom.js";
import { lockWallet } from "./session/sessions.js";
import { isUnlocked, isWalletOpen, onSessionChange } from "./state.js";
import { switchView } from "./views.js";

const NEEDS_WALLET = ["sidebarAccountCard", "btnOpenSend", "btnOpenReceive", "navLock"];

const ACTIONS = {
  navAccount: () => switchView(isWalletOpen() ? "account" : "welcome"),
  navLock: lockWallet,
  btnOpenReceive: () => switchView("receive"),
  btnWalletSwitch: () => switchView("welcome"),
};

export function initNavigation(): void {
  for (const [id, action] of Object.entries(ACTIONS)) $(id).addEventListener("click", action);
  onSessionChange(() => {
    for (const id of NEEDS_WALLET) $(id).hidden = !isUnlocked();
  });
}
