/*
 * Measures with a mocked clock how soon a stopped program is started again after the user's own
 * retry, with and without `countsManual`.
 */
import "../../../support/blank-document.js";
import assert from "node:assert/strict";
import { test } from "node:test";
import { createReconnect } from "../../../../app/renderer/lib/wallet-program/reconnect.js";

test("a page chooses whether the user's own restarts delay the next attempt", async (t) => {
  t.mock.timers.enable({ apis: ["setTimeout", "Date"], now: 10 ** 9 });
  const startsAfter = async (countsManual: boolean, delayMs: number) => {
    let starts = 0;
    const reconnect = createReconnect({
      countsManual,
      mayRestart: () => true,
      currentSession: () => () => true,
      readState: async () => ({ status: "stopped" }),
      leaveDeadNode: async () => false,
      stop: async () => {},
      start: async () => ++starts > 0,
    });
    await reconnect.retrySyncNow();
    reconnect.noteReport({ status: "stopped" });
    t.mock.timers.tick(delayMs);
    // The attempt goes on through promises after its timer has fired. `setImmediate` isn't mocked,
    // so this real turn lets the start happen before it is counted.
    await new Promise(setImmediate);
    return starts;
  };
  // The retry itself is the first start. If it doesn't count, the next comes within 2 seconds; if
  // it does, only after 5, so 4999 ms still give one start.
  assert.equal(await startsAfter(false, 2000), 2);
  assert.equal(await startsAfter(true, 4999), 1);
  assert.equal(await startsAfter(true, 5000), 2);
});
