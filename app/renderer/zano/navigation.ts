// The sidebar: switches between views, and reopens the last wallet.
import { checkWalletFile } from "../lib/chooser/open-picked.js";
import { readConfiguration } from "../lib/page/configuration.js";
import { initPaymentButtons } from "../lib/page/payment-buttons.js";
import { $ } from "../lib/ui/dom.js";
import { refreshWallet } from "./backend/auto-refresh.js";
import { lockWallet } from "./session/lock.js";
import { promptForWallet } from "./session/open-wallet.js";
import { isUnlocked, isWalletOpen, state } from "./state.js";
import { switchView } from "./views.js";

const ACTIONS = {
  navWallet: showWallet,
  navSwap: () => switchView("swap"),
  navLock: () => (isUnlocked() ? lockWallet() : reopenLastWallet()),
};

export function initNavigation(): void {
  initPaymentButtons();
  for (const [id, action] of Object.entries(ACTIONS)) {
    $(id).addEventListener("click", () => void action());
  }
}

function showWallet(): void {
  if (!isWalletOpen()) return switchView("welcome");
  switchView("wallet");
  // The user may come to see whether a payment went out, and a stale history would mislead them.
  refreshWallet().catch(() => {});
}

async function reopenLastWallet(): Promise<void> {
  const config = state.currentWalletFile ? null : await readConfiguration().catch(() => null);
  const walletFile = state.currentWalletFile || config?.lastWalletPath.trim();
  if (walletFile && (await checkWalletFile({ chain: "zano", walletFile }))) {
    promptForWallet(walletFile);
  }
}
