// The unlock prompt, with what only Zano's has: the wallet's path, and the way to Settings.
import { walletNameFromPath } from "../../lib/page/wallet-name.js";
import { createUnlockOverlay } from "../../lib/session/unlock-overlay.js";
import { $, setText } from "../../lib/ui/dom.js";
import { state } from "../state.js";
import { compactWalletPath } from "../wallet/wallet-path.js";

export const unlockOverlay = createUnlockOverlay({
  chain: "zano",
  getWalletName: () =>
    state.currentWalletFile
      ? walletNameFromPath(state.currentWalletFile, "zano")
      : "(no wallet selected)",
  resetOwnParts,
});

export const { showUnlockOverlay, hideUnlockOverlay, showMessage, refusePassword, showCancelling } =
  unlockOverlay;

let skipsNodeCheck = false;

/** After an attempt that ended at the node: the next one doesn't ask it, and another node can be chosen. */
export function offerChangeNode(): void {
  skipsNodeCheck = true;
  offerSettings("Change node");
}

/** What keeps a wallet from opening can often be changed there. */
export function offerSettings(label = "Settings"): void {
  setText($("btnUnlockChangeNode"), label);
  $("btnUnlockChangeNode").hidden = false;
}

export function hideSettings(): void {
  $("btnUnlockChangeNode").hidden = true;
}

export const isNodeCheckSkipped = () => skipsNodeCheck;

function resetOwnParts(): void {
  skipsNodeCheck = false;
  hideSettings();
  const path = $("unlockWalletPath");
  setText(path, compactWalletPath(state.currentWalletFile));
  path.title = state.currentWalletFile;
}
