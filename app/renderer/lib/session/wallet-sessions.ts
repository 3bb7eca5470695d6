// The sessions of a page's wallets. The open wallet stays the page's own until the user has entered the
// password of another one.
import { DAMAGED_FILE_CODE, WRONG_PASSWORD_CODE } from "../../../contract/error-marks.js";
import { type Chain, NETWORKS } from "../../../contract/networks.js";
import { isSameWalletFile } from "../page/same-wallet-file.js";
import { walletNameFromPath } from "../page/wallet-name.js";
import { vaultCache } from "./kept-passwords.js";
import { queueNewsAfterUnlock } from "./news-after-unlock.js";
import type { Session, WalletHolder } from "./session.js";
import {
  createUnlockAttempts,
  type UnlockAttempts,
  type UnlockOutcome,
} from "./unlock-attempts.js";
import { createUnlockOverlay } from "./unlock-overlay.js";
import { createWalletLock } from "./wallet-lock.js";

const DAMAGED_FILE_ADVICE =
  ". Put a backup of the file in its place, or restore the wallet from its recovery phrase.";

export interface LockedWallet {
  walletFile: string;
  password: string;
}

export interface WalletSessionsOptions {
  chain: Chain;
  state: WalletHolder;
  session: Pick<Session, "setSessionPassword" | "currentSession" | "isUnlocked" | "isWalletOpen">;
  /** The page's bridge object. */
  engine: {
    /** Returns the path by which the main process knows the wallet. */
    openWallet: (wallet: LockedWallet) => Promise<{ walletFile: string }>;
    closeWallet: () => Promise<unknown>;
  };
  secretForms: { clearAll: () => void };
  setConnectionPhase: (phase: "connecting" | "locked") => void;
  /** Reloads everything that the page shows of its wallet. */
  renderWallet: () => Promise<void>;
  showWallet: () => void;
  showWelcome: () => void;
  /** Returns false after telling the user why another wallet can't replace the open one. */
  mayCloseWallet: () => boolean;
  /** Sets up the parts that only this page's prompt has. `unlockSilently` tries a kept password again. */
  initOwnParts?: (unlockSilently: UnlockAttempts["unlockSilently"]) => void;
  /** Resets these parts each time the prompt is shown or hidden. */
  resetOwnParts?: () => void;
  /** Prepares the unlock while the user types. Called only if no wallet is open, since it may close one. */
  prepareUnlock?: () => void;
  /** Called once the wallet shows, however it was unlocked. */
  afterUnlock?: () => void;
  /** Shows what an unlock has to wait for, until the signal is aborted. */
  followWaits?: (showWait: (wait: string) => void, signal: AbortSignal) => void;
  /** Returns what keeps any wallet from opening, or "". Until it has returned, the open wallet stays open. */
  findObstacle?: (signal: AbortSignal) => Promise<string>;
}

export type WalletSessions = ReturnType<typeof createWalletSessions>;

export function createWalletSessions(options: WalletSessionsOptions) {
  const { chain, state, session, engine, showWallet, showWelcome } = options;
  /** The wallet that the prompt is for, if that isn't the page's own. */
  let promptedFile = "";
  let openings = 0;

  const overlay = createUnlockOverlay({
    chain,
    getWalletName() {
      const walletFile = getPromptedFile();
      return walletFile ? walletNameFromPath(walletFile, chain) : `${NETWORKS[chain].name} wallet`;
    },
    resetOwnParts: options.resetOwnParts,
  });
  const { initAttempts, unlockSilently, endUnlock, isUnlockInProgress } = createUnlockAttempts({
    chain,
    overlay,
    getWalletFile: getPromptedFile,
  });
  const { lockPage, lockToWelcome } = createWalletLock({
    endUnlock,
    setSessionPassword: session.setSessionPassword,
    clearPage() {
      // The prompt keeps the wallet that it is for.
      state.currentWalletFile = getPromptedFile();
      // After a lock, every network asks for the password again.
      zano.sessionForget().catch(() => {});
      closeWallet();
    },
    secretForms: options.secretForms,
    showUnlockOverlay: overlay.showUnlockOverlay,
    showWelcome: switchWallet,
  });

  /** Locks the wallet for a reason that the user doesn't know yet. */
  function lockBecause(reason: string): void {
    const isPromptForOther = promptedFile !== "";
    lockPage();
    if (!isPromptForOther) overlay.showMessage(reason);
  }

  function getPromptedFile(): string {
    return promptedFile || state.currentWalletFile;
  }

  /** Not awaited: the screen changes first, and the main process handles the requests in order. */
  function closeWallet(): void {
    options.setConnectionPhase("locked");
    engine.closeWallet().catch(() => {});
  }

  /**
   * Starts a wallet's session and ends any other. Throws with the message for the user, also if they have left
   * the wallet in the meantime. `open` is for a wallet that has yet to be created.
   */
  async function openWallet(wallet: LockedWallet, open = engine.openWallet): Promise<void> {
    const opening = ++openings;
    session.setSessionPassword();
    state.currentWalletFile = wallet.walletFile;
    const isCurrent = session.currentSession();
    options.setConnectionPhase("connecting");
    try {
      const { walletFile } = await open(wallet);
      if (isCurrent()) {
        state.currentWalletFile = walletFile;
        session.setSessionPassword(wallet.password);
        return vaultCache(chain, walletFile, wallet.password);
      }
      // The wallet hadn't started to open when it was closed, so it has to be closed again.
      if (opening === openings) closeWallet();
      throw new Error("The wallet was closed while it was opening — please unlock it again");
    } catch (error) {
      // The previous wallet may still be open.
      if (isCurrent()) closeWallet();
      throw error;
    }
  }

  function initUnlock(): void {
    initAttempts({ openWallet: unlockWallet, tellFailure, cancel, switchWallet });
    options.initOwnParts?.(unlockSilently);
  }

  async function unlockWallet(
    password: string,
    signal: AbortSignal,
    showWait: (wait: string) => void,
  ): Promise<UnlockOutcome> {
    options.followWaits?.(showWait, signal);
    const obstacle = await options.findObstacle?.(signal);
    signal.throwIfAborted();
    if (obstacle) {
      overlay.showMessage(obstacle, "error");
      return "stopped";
    }
    await openWallet({ walletFile: getPromptedFile(), password });
    hidePrompt();
    showWallet();
    queueNewsAfterUnlock(session.isUnlocked);
    void options.renderWallet();
    options.afterUnlock?.();
    return "opened";
  }

  function tellFailure(error: unknown): UnlockOutcome {
    const { message, code } = error as Error & { code?: string };
    const isWrong = code === WRONG_PASSWORD_CODE;
    const advice = code === DAMAGED_FILE_CODE ? DAMAGED_FILE_ADVICE : "";
    const text = isWrong ? "Incorrect password. Please try again." : message + advice;
    overlay.showMessage(text, "error");
    return isWrong ? "refused" : "stopped";
  }

  function hidePrompt(): void {
    promptedFile = "";
    overlay.hideUnlockOverlay();
  }

  /** Shows the wallet's prompt. Its Cancel returns to the open wallet, if there is one. */
  function promptForWallet(walletFile: string): void {
    promptedFile = walletFile;
    if (!session.isUnlocked()) state.currentWalletFile = walletFile;
    showWallet();
    overlay.showUnlockOverlay();
    if (!session.isUnlocked()) options.prepareUnlock?.();
    void unlockSilently();
  }

  /** Opens a wallet that the user has picked from a list. */
  function openWalletFromLauncher(walletFile: string): void {
    const isOpen = session.isUnlocked() && isSameWalletFile(walletFile, state.currentWalletFile);
    if (isOpen) return showWallet();
    if (options.mayCloseWallet()) promptForWallet(walletFile);
  }

  function cancel(): void {
    if (isUnlockInProgress()) {
      endUnlock();
      // Until the attempt has started to open its wallet, the one behind the prompt is still open.
      if (!session.isUnlocked()) {
        session.setSessionPassword();
        closeWallet();
      }
    }
    hidePrompt();
    if (session.isWalletOpen()) showWallet();
    else showWelcome();
  }

  function switchWallet(): void {
    hidePrompt();
    showWelcome();
  }

  return {
    initUnlock,
    promptForWallet,
    openWalletFromLauncher,
    openWallet,
    lockWallet: lockPage,
    lockBecause,
    lockToWelcome,
  };
}
