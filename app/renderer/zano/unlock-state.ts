// State shared by everything that unlocks or leaves a wallet.
import { createUnlockAttempts } from "../lib/session/unlock-attempts.js";
import { unlockOverlay } from "./session/unlock-prompt.js";
import { state } from "./state.js";

export const unlockState = {
  /** When the preflight last had a good answer from the node, in epoch milliseconds. */
  lastPreflightOkAt: 0,
};

export const { initAttempts, unlockSilently, endUnlock, isUnlockInProgress } = createUnlockAttempts(
  {
    chain: "zano",
    overlay: unlockOverlay,
    getWalletFile: () => state.currentWalletFile,
  },
);

let warmups = 0;

/** Begins the work after an unlock. Returns a check of whether it is still wanted. */
export function beginWarmup(): () => boolean {
  const own = ++warmups;
  return () => own === warmups;
}

/** Called when the wallet program has stopped, or the wallet is being left. */
export function cancelWarmup(): void {
  warmups += 1;
}
