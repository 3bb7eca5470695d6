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

interface Restart {
  /** Throws when the program must not be started again. */
  check: () => Promise<void>;
  launch: () => Promise<void>;
  noteRefusal: (error: Error) => void;
}

export function armAutoRestart({ check, launch, noteRefusal }: Restart): void {
  cancelAutoRestart();
  if (restarts >= MAX_SYNC_AUTO_RESTARTS) {
    console.warn(
      `[sw] auto-restart budget exhausted (${MAX_SYNC_AUTO_RESTARTS} attempts) — giving up`,
    );
    return;
  }
  restarts += 1;
  const own = setTimeout(() => void restart(), RESTART_DELAY_MS).unref();
  timer = own;

  async function restart(): Promise<void> {
    const refusal = await check().then(
      () => null,
      (error: Error) => error,
    );
    if (timer !== own) return;
    if (refusal) noteRefusal(refusal);
    else {
      await launch().catch((error: Error) =>
        console.error("[sw] auto-restart failed:", error.message),
      );
    }
    if (timer === own) timer = null;
  }
}
