const BEAT_MS = 5000;
/** Far longer than a busy process delays a beat. */
const GAP_MS = 15_000;

interface SuspendEvents {
  suspend(at: number): void;
  resume(): void;
}

/**
 * Detects the machine's sleep by a gap between two beats, because a plain process gets no event for it. The
 * timer also keeps the process alive when it waits for nothing else, such as between two windows.
 */
export function watchSuspend(events: SuspendEvents, beatMs = BEAT_MS, gapMs = GAP_MS): void {
  let lastBeat = Date.now();
  setInterval(() => {
    const now = Date.now();
    if (now - lastBeat > gapMs) {
      events.suspend(lastBeat);
      events.resume();
    }
    lastBeat = now;
  }, beatMs);
}
