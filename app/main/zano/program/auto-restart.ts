// Restarts a program that crashed while its wallet was catching up.
const MAX_SYNC_AUTO_RESTARTS = 3;
const RESTART_DELAY_MS = 2_000;

let restarts = 0;
let timer: NodeJS.Timeout | null = null;

/** True while a restart is pending, so callers that wait for the program keep waiting. */
export const isRestartArmed = (): boolean => timer !== null;

export function cancelAutoRestart(): void {
  if (timer) clearTimeout(timer);
  timer = null;
}

/** A launch by the user gets the full number of restarts again. */
export function refillAutoRestarts(): void {
  restarts = 0;
}

export function armAutoRestart(launch: () => Promise<void>): void {
  cancelAutoRestart();
  if (restarts >= MAX_SYNC_AUTO_RESTARTS) {
    console.warn(
      `[sw] auto-restart budget exhausted (${MAX_SYNC_AUTO_RESTARTS} attempts) — giving up`,
    );
    return;
  }
  restarts += 1;
  timer = setTimeout(() => {
    timer = null;
    launch().catch((error: Error) => console.error("[sw] auto-restart failed:", error.message));
  }, RESTART_DELAY_MS).unref();
}
