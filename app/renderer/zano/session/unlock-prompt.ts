// The unlock prompt with the parts that only Zano needs: the wallet's path, and a button that leads to
// Settings.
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

/** Called after a node problem: the next attempt skips the node check, and the user can choose another node. */
export function offerChangeNode(): void {
  skipsNodeCheck = true;
  offerSettings("Change node");
}

/** The user can often solve there what keeps a wallet from opening. */
export function offerSettings(label = "Settings"): void {
  setText($("btnUnlockChangeNode"), label);
  $("btnUnlockChangeNode").hidden = false;
}

export function hideSettings(): void {
  $("btnUnlockChangeNode").hidden = true;
}

export const isNodeCheckSkipped = () => skipsNodeCheck;

/** A wallet whose file was deleted or replaced while it was open has a name that the user never chose. */
export async function explainName(): Promise<void> {
  const walletFile = state.currentWalletFile;
  const lostName = await zano.findLostWalletName(walletFile).catch(() => null);
  if (!lostName || walletFile !== state.currentWalletFile || !unlockOverlay.isWaiting()) return;
  showMessage(
    `This is the wallet that was in ${lostName} before that file was moved, deleted or replaced.`,
  );
}

function resetOwnParts(): void {
  skipsNodeCheck = false;
  hideSettings();
  const path = $("unlockWalletPath");
  setText(path, compactWalletPath(state.currentWalletFile));
  path.title = state.currentWalletFile;
}
