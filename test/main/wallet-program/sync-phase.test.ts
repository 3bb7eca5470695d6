import assert from "node:assert/strict";
import { test } from "node:test";
import {
  createPctHold,
  createSyncedDebounce,
  deriveSyncPhase,
  type SyncEvidence,
  type SyncPhase,
} from "../../../app/main/wallet-program/sync-phase.js";

test("derives the phase from heights, silence and a pending scan", () => {
  const cases: [SyncEvidence, SyncPhase["phase"], number | null, boolean][] = [
    [{ status: "stopping", walletHeight: 1, daemonHeight: 500 }, "offline", null, true],
    [{ walletHeight: 0, daemonHeight: 500 }, "scanning", null, true],
    [{ walletHeight: null, daemonHeight: 500, rpcTimeoutStreak: 1 }, "connected", null, true],
    [{ walletHeight: null, daemonHeight: 500, rpcTimeoutStreak: 2 }, "scanning", null, false],
    [{ loggedHeight: 200, daemonHeight: 500, rpcTimeoutStreak: 2 }, "scanning", 40, false],
    [{ walletHeight: 490, daemonHeight: 500 }, "scanning", 98, true],
    [{ walletHeight: 494, daemonHeight: 500 }, "scanning", 98, true],
    [{ walletHeight: 495, daemonHeight: 500 }, "connected", null, true],
    [{ walletHeight: 450, daemonHeight: 500, scanStartHeight: 400 }, "scanning", 50, true],
    [{ walletHeight: 350, daemonHeight: 500, scanStartHeight: 400 }, "scanning", 0, true],
    [{ walletHeight: 450, daemonHeight: 500, scanStartHeight: 500 }, "scanning", 90, true],
    [{ daemonHeight: 500, pendingFullScan: true }, "scanning", null, true],
    [{ walletHeight: 400, pendingFullScan: true }, "scanning", null, true],
    [{ walletHeight: 495, daemonHeight: 500, pendingFullScan: true }, "connected", null, true],
  ];
  for (const [evidence, phase, pct, confident] of cases) {
    assert.deepEqual(
      deriveSyncPhase(evidence),
      { phase, pct, confident },
      JSON.stringify(evidence),
    );
  }
});

test("a scan ends only after three clear ticks in a row", () => {
  const debounce = createSyncedDebounce();
  const feed = (...verdicts: boolean[]) =>
    verdicts.map((verdict) => {
      const { scanning, provisional } = debounce.apply(verdict);
      return scanning ? (provisional ? "maybe" : "yes") : "no";
    });
  assert.deepEqual(feed(false, true, false, false, true), ["no", "yes", "maybe", "maybe", "yes"]);
  assert.deepEqual(feed(false, false, false, false), ["maybe", "maybe", "no", "no"]);
  assert.deepEqual(feed(true), ["yes"]);
  debounce.reset();
  assert.deepEqual(feed(false), ["no"]);
});

test("keeps the last percentage until a reply says that the scan is over", () => {
  const hold = createPctHold();
  assert.equal(hold.apply(true, 42), 42);
  assert.equal(hold.apply(true, null), 42);
  assert.equal(hold.apply(false, null, false), 42);
  assert.equal(hold.apply(false, null), null);
  assert.equal(hold.apply(true, null), null);
});
