// Locks a wallet whose files were replaced with another one's while it was open. What the page shows isn't what the next
// unlock opens, and money sent to it could be lost. A wallet whose files are gone stays open, since the program may have
// the only copy of its keys.
import { WALLET_MISSING_CODE, WRONG_PASSWORD_CODE } from "../../../contract/error-marks.js";
import type { LockedWallet, WalletSessions } from "../../lib/session/wallet-sessions.js";
import { FILE_NOTICES } from "../../lib/wallet-program/file-notices.js";
import { isUnlocked, state } from "../state.js";

/** What the failure to open a wallet again says about its files. */
const LOSSES: Record<string, string | undefined> = {
  [WRONG_PASSWORD_CODE]: FILE_NOTICES.replaced,
  [WALLET_MISSING_CODE]: FILE_NOTICES.gone,
};

let lockBecause: WalletSessions["lockBecause"] = () => {};

export function initLostFiles(lock: typeof lockBecause): void {
  lockBecause = lock;
  monero.onState(({ fileFault }) => {
    // The main process refuses the payment, and the user has to see that.
    const canLock = isUnlocked() && !state.sendInProgress;
    if (fileFault === "replaced" && canLock) lockBecause(FILE_NOTICES.replaced);
  });
}

/**
 * Opens the session's wallet once more, with the password that has opened it before. Returns false if that fails because
 * its files are lost, and locks the page.
 */
export async function reopenOrLock(wallet: LockedWallet): Promise<boolean> {
  try {
    await monero.openWallet(wallet);
    return true;
  } catch (error) {
    const reason = LOSSES[(error as { code?: string }).code ?? ""];
    if (!reason) throw error;
    lockBecause(reason);
    return false;
  }
}
