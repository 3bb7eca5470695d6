export interface AutoLockOptions {
  /** The setting, asked anew each time; 0 is off. */
  getMinutes: () => number | Promise<number>;
  isUnlocked: () => boolean;
  /** Holds the lock back while something must not be cut off. */
  canLock?: () => boolean;
  onLock: () => unknown;
  /** For a page left alone without an open wallet: the passwords of others can still be kept. */
  forgetPasswords: () => unknown;
}

const TICK_MS = 15_000;
const USER_INPUT = ["pointerdown", "keydown", "wheel", "mousemove"];

/** Locks the open wallet once the user has left the window alone for the minutes set. */
export function initAutoLock(options: AutoLockOptions): void {
  const { getMinutes, isUnlocked, canLock = () => true, onLock, forgetPasswords } = options;
  let lastInputAt = Date.now();
  let lastLockedAt = 0;
  /** As last read: input is judged at once, before a payment can begin with it. */
  let knownMinutes = 0;
  const restart = () => {
    lastInputAt = Date.now();
  };
  function noteInput(event: Partial<MouseEvent>): void {
    // The pointer rests, and a window has opened or closed above it.
    const isStill = event.movementX === 0 && event.movementY === 0;
    if (event.type === "mousemove" && isStill) return;
    // After the computer's sleep, input can come before the next tick.
    if (isTimeOver() && canLock()) void lock().catch(() => {});
    else restart();
  }
  for (const event of USER_INPUT) {
    addEventListener(event, noteInput, { capture: true, passive: true });
  }

  function isTimeOver(): boolean {
    // A wallet that has opened just now isn't locked again at once.
    const idleSince = isUnlocked() ? Math.max(lastInputAt, lastLockedAt) : lastInputAt;
    return knownMinutes > 0 && Date.now() - idleSince >= knownMinutes * 60_000;
  }

  async function lock(): Promise<void> {
    restart();
    await (isUnlocked() ? onLock() : forgetPasswords());
  }

  async function tick(): Promise<void> {
    knownMinutes = Number(await getMinutes());
    if (!(knownMinutes > 0)) return;
    // The clock may have been set back, and would put the lock off for as long.
    lastInputAt = Math.min(lastInputAt, Date.now());
    lastLockedAt = Math.min(lastLockedAt, Date.now());
    if (!isUnlocked()) lastLockedAt = Date.now();
    if (canLock() && isTimeOver()) await lock();
  }
  // After a failed question or a failed lock the next tick tries again.
  const tryTick = () => void tick().catch(() => {});
  // The computer may fall asleep before the first interval is over.
  tryTick();
  setInterval(tryTick, TICK_MS);
}
