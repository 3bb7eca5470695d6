const BEAT_MS = 5000;
/** Far above what a busy process is late by. */
const GAP_MS = 15_000;

interface SuspendEvents {
  suspend(at: number): void;
  resume(): void;
}

/**
 * A process that stood still was asleep with its machine: no system event tells a plain process. The beat
 * also keeps the process alive when it waits for nothing else, as between two windows.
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
