// Locks a wallet whose files were deleted or replaced while it was open. What the page shows isn't what the next unlock
// opens, and money sent to it could be lost.
import { WALLET_MISSING_CODE, WRONG_PASSWORD_CODE } from "../../../contract/error-marks.js";
import type { FileFault } from "../../../contract/records/monero.js";
import type { LockedWallet, WalletSessions } from "../../lib/session/wallet-sessions.js";
import { isUnlocked, state } from "../state.js";

const NOTICES: Record<FileFault, string> = {
  replaced:
    "This wallet was closed because its files were replaced. Unlock to open the files that are there now.",
  gone: "This wallet was closed because its files were moved or deleted.",
};

/** What the failure to open a wallet again says about its files. */
const FAULTS: Record<string, FileFault | undefined> = {
  [WRONG_PASSWORD_CODE]: "replaced",
  [WALLET_MISSING_CODE]: "gone",
};

let lockBecause: WalletSessions["lockBecause"] = () => {};

export function initLostFiles(lock: typeof lockBecause): void {
  lockBecause = lock;
  monero.onState(({ fileFault }) => {
    // The main process refuses the payment, and the user has to see that.
    if (fileFault && isUnlocked() && !state.sendInProgress) lockBecause(NOTICES[fileFault]);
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
    const fault = FAULTS[(error as { code?: string }).code ?? ""];
    if (!fault) throw error;
    lockBecause(NOTICES[fault]);
    return false;
  }
}
