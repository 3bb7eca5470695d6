// The password of the wallet that a page has open, and what waits for its end.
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

  /** The wallet counts as unlocked exactly while this is a non-empty text. */
  function getSessionPassword(): string | null {
    return sessionPassword;
  }

  /** Tells the session's listeners, even when nothing changes. */
  function setSessionPassword(password: string | null = null): void {
    sessionPassword = password;
    log.debug(password === null ? "session password cleared" : "session password set");
    listeners.tell();
  }

  /**
   * Notes the wallet and its session. The function that it answers tells whether both are still the same:
   * an answer that comes later belongs to nobody.
   */
  function currentSession(): () => boolean {
    const { currentWalletFile } = state;
    const changesBefore = changes;
    return () => state.currentWalletFile === currentWalletFile && changes === changesBefore;
  }

  /** For whatever asks for the open wallet's password once more. */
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
    /** The listener drops what belongs to one session, before the next one can see it. */
    onSessionChange: listeners.add,
    /** The page lets go of the wallet it showed, which may leave the password in place. */
    walletLeft: listeners.tell,
  };
}
