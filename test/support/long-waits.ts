import type { TestContext } from "node:test";

/**
 * Returns a function that ends a wait of the application early, found by its length. It returns false if there is
 * no such wait. Mocked timers can't be used for that: Node's own `fetch` would get them too, and fail.
 */
export function controlWaits(t: TestContext): (fromMs: number, toMs?: number) => boolean {
  const { setTimeout, clearTimeout } = globalThis;
  const waits = new Map<NodeJS.Timeout, { ms: number; end: () => void }>();
  const start = (run: (...given: unknown[]) => void, ms = 0, ...given: unknown[]) => {
    const end = () => {
      stop(timer);
      run(...given);
    };
    const timer = setTimeout(end, ms);
    waits.set(timer, { ms, end });
    return timer;
  };
  const stop = (timer: NodeJS.Timeout) => {
    waits.delete(timer);
    clearTimeout(timer);
  };
  t.mock.method(globalThis, "setTimeout", start as typeof setTimeout);
  t.mock.method(globalThis, "clearTimeout", stop as typeof clearTimeout);
  return (fromMs, toMs = fromMs) => {
    const wait = Array.from(waits.values()).find(({ ms }) => ms >= fromMs && ms <= toMs);
    wait?.end();
    return wait !== undefined;
  };
}
