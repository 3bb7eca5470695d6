// From one wallet to another, with the way back while nothing has replaced the first one.
import { isSameWalletFile } from "../../lib/page/same-wallet-file.js";
import type { Session, WalletHolder } from "../../lib/session/session.js";

export interface WalletSwitchOptions<Stash> {
  state: WalletHolder;
  session: Pick<Session, "isUnlocked" | "currentSession" | "onSessionChange">;
  /** Asks what there is to ask before the open wallet is left. */
  canOpen: (walletFile: string) => Promise<boolean>;
  /** Answers what leads back to the open wallet. */
  stashWallet: () => Stash | Promise<Stash>;
  /** Goes back to the stashed wallet, and answers false when it is too late for that. */
  returnToWallet: (stash: Stash) => boolean;
  promptForWallet: (walletFile: string) => void;
  endUnlock: () => void;
  hideUnlockOverlay: () => void;
  showWallet: () => void;
  /** For a prompt that was left without a wallet to go back to. */
  showWelcome: () => void;
}

export function createWalletSwitch<Stash>(options: WalletSwitchOptions<Stash>) {
  const { state, session } = options;
  let pendingWalletSwitch: Stash | null = null;

  // An unlock, a lock and a new wallet: after each of them the stashed wallet is no longer open.
  session.onSessionChange(dropPendingSwitch);

  function dropPendingSwitch(): void {
    pendingWalletSwitch = null;
  }

  /** A wallet picked from the user's wallets. */
  async function openWalletFromLauncher(filePath: string): Promise<void> {
    const walletFile = filePath.trim();
    if (!walletFile) return;
    if (session.isUnlocked() && isSameWalletFile(walletFile, state.currentWalletFile)) {
      return options.showWallet();
    }
    const isCurrent = session.currentSession();
    if (!(await options.canOpen(walletFile))) return;
    const stash = session.isUnlocked() ? await options.stashWallet() : null;
    // The second half of a double click.
    if (!isCurrent()) return;
    options.promptForWallet(walletFile);
    pendingWalletSwitch = stash;
  }

  /** The prompt's Cancel: to the wallet that was open before, or else to the list of wallets. */
  function leaveUnlockPrompt(): void {
    const stash = pendingWalletSwitch;
    dropPendingSwitch();
    options.endUnlock();
    options.hideUnlockOverlay();
    if (stash === null || !options.returnToWallet(stash)) options.showWelcome();
  }

  /** The prompt's Switch wallet. */
  function switchWallet(): void {
    dropPendingSwitch();
    leaveUnlockPrompt();
  }

  return { openWalletFromLauncher, leaveUnlockPrompt, switchWallet };
}
