// One attempt to unlock at a time, with the prompt's controls held meanwhile.
import type { UnlockOverlay } from "./unlock-overlay.js";

export function createUnlockAttempts(overlay: UnlockOverlay) {
  let attempt: AbortController | null = null;

  /**
   * Never fails, and does nothing while another attempt runs. The signal that `openWallet` gets is aborted
   * as soon as the attempt is over: from then on it must change nothing, and its failure is nobody's.
   */
  async function attemptUnlock(
    password: string,
    openWallet: (signal: AbortSignal) => Promise<void>,
    onFailure: (error: unknown) => void,
  ): Promise<void> {
    if (attempt) return;
    // It would cost a wallet that is still open behind the prompt its session.
    if (!password) return overlay.refusePassword("Password required.");
    attempt = new AbortController();
    const { signal } = attempt;
    overlay.holdControls();
    try {
      await openWallet(signal);
    } catch (error) {
      if (!signal.aborted) onFailure(error);
    } finally {
      if (!signal.aborted) endUnlock();
    }
  }

  /** Called by everything that takes the wallet away from the attempt under way. */
  function endUnlock(): void {
    if (!attempt) return;
    const ended = attempt;
    attempt = null;
    ended.abort();
    overlay.freeControls();
  }

  return { attemptUnlock, endUnlock, isUnlockInProgress: () => attempt !== null };
}
