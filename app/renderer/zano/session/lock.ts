// Leaves the open wallet. The lock of the sidebar and of the auto-lock keeps the wallet program running,
// so that the next unlock needs no restart; a hard lock and the one in Settings stop it.
import { readConfiguration } from "../../lib/page/configuration.js";
import { confirmScanLoss } from "../../lib/sync/scan-loss.js";
import { $, setText } from "../../lib/ui/dom.js";
import {
  clearBalanceState,
  clearWalletHistoryState,
  showUnlockOverlay,
  stopWalletRpc,
} from "../backend/start-stop.js";
import { getSessionPassword, setSessionPassword, state, currentSession } from "../state.js";
import { cancelWarmup, endUnlock, unlockState } from "../unlock-state.js";
import { renderHeaderBalanceFromCache } from "../wallet/balances/header.js";
import { secretForms } from "./secret-forms.js";

const STOP_BY_LOCK = {
  action: "Lock",
  cost: "This lock stops the wallet, which would start that scan from the beginning next time.",
};

/** Repaints the sidebar's Lock button, which is an Unlock button while the wallet is locked. */
export async function refreshLockButtonState(): Promise<void> {
  const config = await readConfiguration().catch(() => null);
  const button = $("navLock");
  const isUnlocked = Boolean(getSessionPassword());
  const walletFile = state.currentWalletFile.trim() || config?.lastWalletPath.trim();
  button.hidden = !isUnlocked && !walletFile;
  setText(button.querySelector(".navLabel"), isUnlocked ? "Lock wallet" : "Unlock wallet");
  if (!isUnlocked) button.title = "Reopen the last wallet";
  else if (config?.hardLock) {
    button.title = "Lock the wallet — stops the wallet process (re-unlock resyncs)";
  } else button.title = "Lock the wallet — backend keeps running for fast re-unlock";
}

/**
 * For every way out of a wallet: the page forgets its password and all that it showed, and whatever
 * still goes on for the wallet ends.
 */
export function leaveWallet(): void {
  endUnlock();
  cancelWarmup();
  Object.assign(unlockState, { pendingWalletSwitch: null, tryAnyway: false });
  setSessionPassword();
  clearBalanceState();
  clearWalletHistoryState();
  renderHeaderBalanceFromCache();
}

/** Puts the page behind its password at once, before any answer of the main process. */
export function lockPage(): void {
  leaveWallet();
  secretForms.clearAll();
  showUnlockOverlay();
  void refreshLockButtonState();
}

export async function lockWallet(): Promise<void> {
  if (!state.currentWalletFile) return;
  lockPage();
  const config = await readConfiguration().catch(() => null);
  const requests = config?.hardLock
    ? [stopWalletRpc(), zano.sessionForget()]
    : [zano.sessionClearAuthorization()];
  await Promise.allSettled(requests);
}

/** For a wallet that gives way to a new one. Its file stays as it is. */
export async function teardownWalletSession(): Promise<void> {
  leaveWallet();
  state.currentWalletFile = "";
  await stopWalletRpc().catch(() => {});
}

export function initLock(): void {
  $("btnSettingsLockWallet").addEventListener("click", () => void lockAndStop());
}

async function lockAndStop(): Promise<void> {
  if (!getSessionPassword() && !state.currentWalletFile) return;
  const isCurrent = currentSession();
  if (!(await confirmScanLoss(STOP_BY_LOCK)) || !isCurrent()) return;
  lockPage();
  await stopWalletRpc().catch(() => {});
}
