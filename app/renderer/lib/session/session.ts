// The password of the wallet that a page has open, and the listeners for the end of its session.
import { createLogger } from "../logger.js";
import { createSessionListeners } from "./session-listeners.js";

/** The part of a page's state that says which wallet the page is on. */
export interface WalletHolder {
  currentWalletFile: string;
}

export type Session = ReturnType<typeof createSession>;

export function createSession(state: WalletHolder) {
  const log = createLogger("state");
  const listeners = createSessionListeners();
  let sessionPassword: string | null = null;
  let changes = 0;

  listeners.add(() => changes++);

  /** The wallet counts as unlocked exactly while this is a non-empty string. */
  function getSessionPassword(): string | null {
    return sessionPassword;
  }

  /** Calls the session's listeners, even if nothing changes. */
  function setSessionPassword(password: string | null = null): void {
    sessionPassword = password;
    log.debug(password === null ? "session password cleared" : "session password set");
    listeners.tell();
  }

  /**
   * Remembers the current wallet and session. The returned function says whether both are still the same;
   * if not, a late answer must be dropped.
   */
  function currentSession(): () => boolean {
    const { currentWalletFile } = state;
    const changesBefore = changes;
    return () => state.currentWalletFile === currentWalletFile && changes === changesBefore;
  }

  /** What dialogs need that ask for the open wallet's password again. */
  const currentWallet = {
    getPassword: getSessionPassword,
    getWalletFile: () => state.currentWalletFile,
  };

  return {
    currentWallet,
    getSessionPassword,
    setSessionPassword,
    currentSession,
    isUnlocked: () => Boolean(sessionPassword),
    isWalletOpen: () => Boolean(sessionPassword && state.currentWalletFile),
    /** Adds a listener that clears what belongs to one session before the next one can see it. */
    onSessionChange: listeners.add,
    /** Called when the page leaves its wallet, which may leave the password in place. */
    walletLeft: listeners.tell,
  };
}
