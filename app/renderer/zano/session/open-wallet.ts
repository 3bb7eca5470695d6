// From one wallet file to another, with the way back while nothing has replaced the first one's program.
import { readConfiguration, saveConfiguration } from "../../lib/page/configuration.js";
import { confirmScanLoss, WALLET_CHANGE } from "../../lib/sync/scan-loss.js";
import { prewarmStartupCache, showUnlockOverlay } from "../backend/start-stop.js";
import { getSessionPassword, setSessionPassword, state, currentSession } from "../state.js";
import { type PendingWalletSwitch, unlockState } from "../unlock-state.js";
import { switchView } from "../views.js";
import { renderHeaderBalanceFromCache } from "../wallet/balances/header.js";
import { renderSidebarAccountCard } from "../wallet/balances/sidebar-card.js";
import { leaveWallet, refreshLockButtonState, teardownWalletSession } from "./lock.js";
import { queuePostUnlockWarmup } from "./warmup.js";

/** On Windows, the only system with drives, letter case makes no difference. */
export function isSameWalletFile(one: string, other: string): boolean {
  const [first, second] = [one, other].map((path) => {
    const unified = path.trim().replaceAll("\\", "/");
    return /^([a-z]:|\/\/)/i.test(unified) ? unified.toLowerCase() : unified;
  });
  return first === second;
}

/** Makes the wallet the page's own, which the next start of the wallet program then opens. */
export function bindWallet(walletFile: string): void {
  state.currentWalletFile = walletFile;
  saveConfiguration({ lastWalletPath: walletFile }).catch(() => {});
  renderSidebarAccountCard();
}

/** Shows a wallet that is locked, and asks for its password. */
export function promptForWallet(walletFile: string): void {
  bindWallet(walletFile);
  switchView("wallet");
  showUnlockOverlay();
  void refreshLockButtonState();
  void prewarmStartupCache();
}

export function showUnlockedWallet(): void {
  renderHeaderBalanceFromCache();
  switchView("wallet");
  void refreshLockButtonState();
}

/** A wallet picked from those in the wallets folder. The open one keeps its program for a return. */
export async function openWalletFromLauncher(filePath: string): Promise<void> {
  const walletFile = filePath.trim();
  if (!walletFile) return;
  if (getSessionPassword() && isSameWalletFile(walletFile, state.currentWalletFile)) {
    return switchView("wallet");
  }
  const isCurrent = currentSession();
  if (!(await confirmScanLoss(WALLET_CHANGE))) return;
  const config = await readConfiguration().catch(() => null);
  const exists = await zano.walletFileExists(walletFile).catch(() => false);
  // The second half of a double click.
  if (!isCurrent()) return;
  // Lists the wallets anew.
  if (!exists) return switchView("welcome");

  const stash = stashSession(config?.autoLockMinutes ?? 0);
  leaveWallet();
  unlockState.pendingWalletSwitch = stash;
  promptForWallet(walletFile);
}

/** A wallet file from anywhere. The open wallet is closed for good. */
export async function openWalletFile(walletFile: string): Promise<void> {
  await teardownWalletSession();
  promptForWallet(walletFile);
}

/** Goes back to the wallet that was open, without its password. Answers whether there was one. */
export function restorePendingWalletSwitch(): boolean {
  const { pendingWalletSwitch: stash } = unlockState;
  unlockState.pendingWalletSwitch = null;
  if (!stash || Date.now() > stash.expiresAt) return false;
  bindWallet(stash.walletFile);
  setSessionPassword(stash.password);
  showUnlockedWallet();
  queuePostUnlockWarmup();
  return true;
}

/** The auto-lock doesn't watch a wallet that the page isn't on, so the session ends by itself. */
function stashSession(autoLockMinutes: number): PendingWalletSwitch | null {
  const password = getSessionPassword();
  if (!password) return null;
  const expiresAt = autoLockMinutes > 0 ? Date.now() + autoLockMinutes * 60_000 : Infinity;
  return { walletFile: state.currentWalletFile, password, expiresAt };
}
