export interface AutoLockOptions {
  /** The setting, asked anew each time; 0 is off. */
  getMinutes: () => number | Promise<number>;
  isUnlocked: () => boolean;
  /** Holds the lock back while something must not be cut off. */
  canLock?: () => boolean;
  onLock: () => unknown;
}

const TICK_MS = 15_000;
const USER_INPUT = ["pointerdown", "keydown", "wheel", "mousemove"];

/** Locks the open wallet once the user has left the window alone for the minutes set. */
export function initAutoLock({ getMinutes, isUnlocked, canLock, onLock }: AutoLockOptions): void {
  let lastInputAt = Date.now();
  const restart = () => {
    lastInputAt = Date.now();
  };
  function noteInput(event: Partial<MouseEvent>): void {
    // The pointer rests, and a window has opened or closed above it.
    const isStill = event.movementX === 0 && event.movementY === 0;
    if (event.type !== "mousemove" || !isStill) restart();
  }
  for (const event of USER_INPUT) {
    addEventListener(event, noteInput, { capture: true, passive: true });
  }

  async function tick(): Promise<void> {
    const minutes = Number(await getMinutes());
    if (!(minutes > 0)) return;
    // The clock stays fresh while locked, so that an unlocked wallet isn't locked again at once.
    if (!isUnlocked()) return restart();
    if (canLock && !canLock()) return;
    if (Date.now() - lastInputAt < minutes * 60_000) return;
    restart();
    await onLock();
  }
  // After a failed question or a failed lock the next tick tries again.
  setInterval(() => void tick().catch(() => {}), TICK_MS);
}
