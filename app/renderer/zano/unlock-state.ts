// What the ways into a wallet and out of it know of each other.

/** The session of a wallet that was open when the user picked another one: Cancel goes back to it. */
export interface PendingWalletSwitch {
  walletFile: string;
  password: string;
  /** When the auto-lock would have locked it, in epoch milliseconds. */
  expiresAt: number;
}

interface UnlockState {
  pendingWalletSwitch: PendingWalletSwitch | null;
  /** The last attempt ended with the node's silence: the next one doesn't ask the node first. */
  tryAnyway: boolean;
  /** When the preflight last had a good answer from the node, in epoch milliseconds. */
  lastPreflightOkAt: number;
}

export const unlockState: UnlockState = {
  pendingWalletSwitch: null,
  tryAnyway: false,
  lastPreflightOkAt: 0,
};

let attempt: AbortController | null = null;

export function isUnlockInProgress(): boolean {
  return attempt !== null;
}

/**
 * Begins the one attempt to unlock that there can be; answers null while another one runs. The signal
 * is aborted as soon as the attempt is over: from then on it must change nothing.
 */
export function beginUnlock(): AbortSignal | null {
  if (attempt) return null;
  attempt = new AbortController();
  return attempt.signal;
}

/** Called by the attempt itself, and by everything that takes the wallet away from it. */
export function endUnlock(): void {
  const ended = attempt;
  attempt = null;
  ended?.abort();
}

let warmups = 0;

/** For the work after an unlock. Answers whether it is still wanted. */
export function beginWarmup(): () => boolean {
  const own = ++warmups;
  return () => own === warmups;
}

/** The wallet program stopped running, or the wallet is being left. */
export function cancelWarmup(): void {
  warmups += 1;
}
