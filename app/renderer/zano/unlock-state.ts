// What the ways into a wallet and out of it know of each other.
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

/** For the work after an unlock. Answers whether it is still wanted. */
export function beginWarmup(): () => boolean {
  const own = ++warmups;
  return () => own === warmups;
}

/** The wallet program stopped running, or the wallet is being left. */
export function cancelWarmup(): void {
  warmups += 1;
}
