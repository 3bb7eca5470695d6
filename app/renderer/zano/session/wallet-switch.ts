// Switches between wallets, and can return to the first one as long as nothing has replaced it.
import { isSameWalletFile } from "../../lib/page/same-wallet-file.js";
import type { Session, WalletHolder } from "../../lib/session/session.js";

export interface WalletSwitchOptions<Stash> {
  state: WalletHolder;
  session: Pick<Session, "isUnlocked" | "currentSession" | "onSessionChange">;
  /** Asks the user whatever needs to be asked before the open wallet is left. */
  canOpen: (walletFile: string) => Promise<boolean>;
  /** Returns what is needed to go back to the open wallet. */
  stashWallet: () => Stash | Promise<Stash>;
  /** Goes back to the stashed wallet. Returns false if it is too late for that. */
  returnToWallet: (stash: Stash) => boolean;
  promptForWallet: (walletFile: string) => void;
  endUnlock: () => void;
  hideUnlockOverlay: () => void;
  showWallet: () => void;
  /** Called when the user leaves the prompt and there is no wallet to go back to. */
  showWelcome: () => void;
}

export function createWalletSwitch<Stash>(options: WalletSwitchOptions<Stash>) {
  const { state, session } = options;
  let pendingWalletSwitch: Stash | null = null;

  // Unlocking, locking and creating a wallet all close the stashed one.
  session.onSessionChange(dropPendingSwitch);

  function dropPendingSwitch(): void {
    pendingWalletSwitch = null;
  }

  /** Opens a wallet that the user picked from their list. */
  async function openWalletFromLauncher(filePath: string): Promise<void> {
    const walletFile = filePath.trim();
    if (!walletFile) return;
    if (session.isUnlocked() && isSameWalletFile(walletFile, state.currentWalletFile)) {
      return options.showWallet();
    }
    const isCurrent = session.currentSession();
    if (!(await options.canOpen(walletFile))) return;
    const stash = session.isUnlocked() ? await options.stashWallet() : null;
    // This is the second click of a double click.
    if (!isCurrent()) return;
    options.promptForWallet(walletFile);
    pendingWalletSwitch = stash;
  }

  /** The prompt's Cancel button: back to the previous wallet, or else to the list of wallets. */
  function leaveUnlockPrompt(): void {
    const stash = pendingWalletSwitch;
    dropPendingSwitch();
    options.endUnlock();
    options.hideUnlockOverlay();
    if (stash === null || !options.returnToWallet(stash)) options.showWelcome();
  }

  /** The prompt's Switch wallet button. */
  function switchWallet(): void {
    dropPendingSwitch();
    leaveUnlockPrompt();
  }

  return { openWalletFromLauncher, leaveUnlockPrompt, switchWallet };
}
