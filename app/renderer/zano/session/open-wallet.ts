// Which wallet the page is on, and how the page gets there.
import { readConfiguration, saveConfiguration } from "../../lib/page/configuration.js";
import { leaveSilentNode } from "../backend/chosen-node.js";
import { prewarmStartupCache } from "../backend/start-stop.js";
import {
  currentSession,
  getSessionPassword,
  isUnlocked,
  onSessionChange,
  setSessionPassword,
  state,
} from "../state.js";
import { endUnlock, unlockSilently } from "../unlock-state.js";
import { switchView } from "../views.js";
import { renderHeaderBalanceFromCache } from "../wallet/balances/header.js";
import { renderSidebarAccountCard } from "../wallet/balances/sidebar-card.js";
import { mayCloseWallet } from "./close-question.js";
import { leaveWallet, refreshLockButtonState, teardownWalletSession } from "./lock.js";
import { explainName, hideUnlockOverlay, showUnlockOverlay } from "./unlock-prompt.js";
import { createWalletSwitch } from "./wallet-switch.js";
import { queuePostUnlockWarmup } from "./warmup.js";

/** The way back to a wallet whose program still runs, although the page's session has ended. */
interface StashedSession {
  walletFile: string;
  password: string;
  /** When the auto-lock would have locked the wallet, in epoch milliseconds. */
  expiresAt: number;
}

export const { openWalletFromLauncher, leaveUnlockPrompt, switchWallet } =
  createWalletSwitch<StashedSession>({
    state,
    session: { isUnlocked, currentSession, onSessionChange },
    canOpen,
    stashWallet,
    returnToWallet,
    promptForWallet(walletFile) {
      leaveWallet();
      promptForWallet(walletFile);
    },
    endUnlock,
    hideUnlockOverlay,
    showWallet: () => switchView("wallet"),
    showWelcome,
  });

/** Makes this the page's wallet, which the wallet program opens at its next start. */
export function bindWallet(walletFile: string): void {
  state.currentWalletFile = walletFile;
  saveConfiguration({ lastWalletPath: walletFile }).catch(() => {});
  renderSidebarAccountCard();
}

/** Shows a locked wallet, and asks for its password unless that is cached. */
export function promptForWallet(walletFile: string): void {
  bindWallet(walletFile);
  switchView("wallet");
  showUnlockOverlay();
  void unlockSilently();
  void explainName();
  void refreshLockButtonState();
  void prewarmStartupCache();
}

export function showUnlockedWallet(): void {
  renderHeaderBalanceFromCache();
  switchView("wallet");
  void refreshLockButtonState();
}

/** Opens a wallet file from anywhere on disk. The open wallet is closed for good. */
export async function openWalletFile(walletFile: string): Promise<void> {
  await teardownWalletSession();
  promptForWallet(walletFile);
}

async function canOpen(walletFile: string): Promise<boolean> {
  if (!mayCloseWallet()) return false;
  const isCurrent = currentSession();
  const exists = await zano.walletFileExists(walletFile).catch(() => false);
  // Showing the welcome view reloads the list of wallets.
  if (!exists && isCurrent()) switchView("welcome");
  return exists;
}

/** The auto-lock doesn't watch a wallet that the page has left, so the stash expires. */
async function stashWallet(): Promise<StashedSession> {
  const config = await readConfiguration().catch(() => null);
  const minutes = config?.autoLockMinutes ?? 0;
  return {
    walletFile: state.currentWalletFile,
    password: getSessionPassword() ?? "",
    expiresAt: minutes > 0 ? Date.now() + minutes * 60_000 : Infinity,
  };
}

function returnToWallet({ walletFile, password, expiresAt }: StashedSession): boolean {
  if (Date.now() > expiresAt) return false;
  bindWallet(walletFile);
  setSessionPassword(password);
  showUnlockedWallet();
  queuePostUnlockWarmup();
  void leaveSilentNode();
  return true;
}

function showWelcome(): void {
  leaveWallet();
  state.currentWalletFile = "";
  renderSidebarAccountCard();
  switchView("welcome");
}
