/*
 * Lets mocked time pass without further state reports and checks the headline that the sync
 * display derives from that silence.
 */
import "../../../support/blank-document.js";
import assert from "node:assert/strict";
import { test } from "node:test";
import { describeCurrentSync } from "../../../../app/renderer/lib/sync/sync-details.js";
import {
  noteStateBroadcast,
  startSyncFreshnessWatchdog,
} from "../../../../app/renderer/zano/backend/sync-freshness.js";

test("notices that the backend has stopped reporting, but doesn't count the time asleep", (t) => {
  t.mock.timers.enable({ apis: ["setInterval", "Date"], now: Date.now() });
  startSyncFreshnessWatchdog();
  noteStateBroadcast({ status: "running" });
  const after = (seconds: number) => {
    for (let second = 0; second < seconds; second++) t.mock.timers.tick(1000);
    return describeCurrentSync().headline;
  };
  assert.equal(after(20), "Offline");
  // Moves the clock by 8 hours without running the interval in between, as when the computer
  // sleeps.
  t.mock.timers.setTime(Date.now() + 8 * 60 * 60_000);
  // That makes 50 seconds awake since the last report, which is still tolerated; at 60 it isn't.
  assert.equal(after(30), "Offline");
  assert.equal(after(10), "Not responding");
});
