// Starts the open wallet's program again: by itself when it was lost, and for the user.
import type { MoneroState } from "../../../bridge/records/monero.js";

/** For the user, who doesn't want to wait. */
export function retrySyncNow(): Promise<void> {
  return Promise.resolve();
}

/** For every report of the program. */
export function noteProgramReport(_program: MoneroState): void {}
