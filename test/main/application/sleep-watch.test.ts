import assert from "node:assert/strict";
import { test } from "node:test";
import { watchSleep } from "../../../app/main/application/sleep-watch.js";

test("a wake-up reports how long the computer slept, or 0 when that isn't known", () => {
  const listeners: Record<string, (at?: number) => void> = {};
  const naps: number[] = [];
  watchSleep({ on: (event, listener) => void (listeners[event] = listener as never) }, (napMs) =>
    naps.push(Math.round(napMs / 1000)),
  );
  const { suspend, resume } = listeners as Record<"suspend" | "resume", (at?: number) => void>;
  resume();
  suspend(Date.now() - 90_000);
  resume();
  resume();
  suspend(Date.now() + 90_000);
  resume();
  assert.deepEqual(naps, [0, 90, 0, 0]);
});
