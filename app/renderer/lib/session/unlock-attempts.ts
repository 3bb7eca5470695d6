// Unlocks the wallet of the unlock prompt, with a typed password or one that the main process keeps. Only one
// attempt runs at a time.
import { type Chain, NETWORKS } from "../../../contract/networks.js";
import { listPasswordForms, NO_PASSWORD } from "../../../contract/typed-password.js";
import { isGroupUnlocked, lockGroup } from "../groups/group-status.js";
import { tryGroupMasterPassword } from "../groups/master-password.js";
import type { UnlockActions, UnlockOverlay } from "./unlock-overlay.js";

/**
 * "stopped": something other than the password kept the wallet from opening. "ended": the attempt was cancelled,
 * or never started because another was running.
 */
export type UnlockOutcome = "opened" | "refused" | "stopped" | "ended";

export interface UnlockAttemptsOptions {
  chain: Chain;
  overlay: UnlockOverlay;
  /** The wallet that the prompt is for. */
  getWalletFile: () => string;
}

export interface UnlockWay extends Omit<UnlockActions, "unlock"> {
  /**
   * Opens the wallet with exactly this password, which the page then keeps. The signal is aborted as soon as the
   * try is over. From then on it must change nothing, and its errors are ignored. `showWait` tells the user what the
   * try is waiting for, and "" brings back the usual text.
   */
  openWallet: (
    password: string,
    signal: AbortSignal,
    showWait: (wait: string) => void,
  ) => Promise<UnlockOutcome>;
  tellFailure: (error: unknown) => UnlockOutcome;
}

export type UnlockAttempts = ReturnType<typeof createUnlockAttempts>;

const PASSWORD_REQUIRED = "Password required.";
const NONE_ADVICE = "If this wallet has none, click Ok again.";

export function createUnlockAttempts({ chain, overlay, getWalletFile }: UnlockAttemptsOptions) {
  /** The current try of the running attempt. */
  let attempt: AbortController | null = null;
  /** Counted separately, since a lock also ends the wait for a kept password. */
  let endings = 0;
  let way: UnlockWay;

  function initAttempts(given: UnlockWay): void {
    way = given;
    overlay.initUnlockOverlay({ ...given, unlock: submit });
  }

  async function submit(typed: string): Promise<void> {
    if (typed) {
      const outcome = await attemptUnlock(typed, "Verifying password…");
      if (outcome === "refused") overlay.noteRefusal();
      return;
    }
    if (await unlockSilently()) return;
    // A password that was typed in the meantime needs an Ok of its own.
    if (!overlay.isWaiting()) return;
    // Only the wallet programs make files without a password.
    if (!NETWORKS[chain].hasWalletProgram) return overlay.refusePassword(PASSWORD_REQUIRED);
    // A try closes the wallet behind the prompt, so pressing Enter once too often mustn't start it.
    if (!overlay.isShowing(NONE_ADVICE)) {
      return overlay.refusePassword(`${PASSWORD_REQUIRED} ${NONE_ADVICE}`);
    }
    const outcome = await attemptUnlock(NO_PASSWORD, "Trying without a password…");
    if (outcome === "refused") overlay.refusePassword(PASSWORD_REQUIRED);
  }

  /** Called whenever the prompt is shown for a wallet. Returns false if no password is kept for it. */
  async function unlockSilently(progress = "Unlocking automatically…"): Promise<boolean> {
    const wallet = { chain, walletFile: getWalletFile() };
    const endingsBefore = endings;
    const kept = await zano.sessionTake(wallet).catch(() => null);
    const isSame = getWalletFile() === wallet.walletFile && endings === endingsBefore;
    if (!kept?.ok || !isSame || !overlay.isWaiting()) return false;
    if ((await attemptUnlock(kept.password, progress)) === "refused") {
      // It would be tried again each time. The user never typed it, so there is no error message.
      zano.sessionEvict(wallet).catch(() => {});
      overlay.showMessage("");
    }
    return true;
  }

  async function attemptUnlock(typed: string, progress: string): Promise<UnlockOutcome> {
    if (attempt) return "ended";
    overlay.holdControls();
    let signal = beginTry(progress);
    const wallet = { chain, walletFile: getWalletFile(), password: typed };
    const { own, unlockedGroup } = await tryGroupMasterPassword(wallet);
    if (signal.aborted) return "ended";
    // The main process keeps the wallet's own password now, so a second attempt needs only Ok.
    if (own) overlay.clearPassword();
    let outcome: UnlockOutcome = "refused";
    // A group may have another wallet's password, while what also opens the group is this wallet's own.
    const passwords = new Set([own ?? typed, typed].flatMap(listPasswordForms));
    for (const password of passwords) {
      signal = beginTry(progress);
      outcome = await tryPassword(password, signal, progress);
      if (signal.aborted) return outcome;
      if (outcome !== "refused") break;
    }
    // The user doesn't expect a group to be open after a failure, and anyone could use it.
    const isUseless = outcome === "refused" || (outcome === "stopped" && !own);
    if (isUseless && unlockedGroup && (await isGroupUnlocked(unlockedGroup))) await lockGroup();
    if (signal.aborted) return outcome;
    endUnlock();
    return outcome;
  }

  function beginTry(progress: string): AbortSignal {
    attempt?.abort();
    attempt = new AbortController();
    overlay.showMessage(progress);
    return attempt.signal;
  }

  async function tryPassword(
    password: string,
    signal: AbortSignal,
    progress: string,
  ): Promise<UnlockOutcome> {
    try {
      return await way.openWallet(password, signal, (wait) => {
        if (!signal.aborted) overlay.showMessage(wait || progress);
      });
    } catch (error) {
      return signal.aborted ? "ended" : way.tellFailure(error);
    }
  }

  /** Called by everything that takes the wallet away from the running attempt. */
  function endUnlock(): void {
    endings += 1;
    if (!attempt) return;
    const ended = attempt;
    attempt = null;
    ended.abort();
    overlay.freeControls();
  }

  return { initAttempts, unlockSilently, endUnlock, isUnlockInProgress: () => attempt !== null };
}
