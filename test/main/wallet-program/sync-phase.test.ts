import assert from "node:assert/strict";
import { test } from "node:test";
import {
  classifyHeightPoll,
  countRefreshPasses,
  createDeafRpcDetector,
  createPctHold,
  createSyncedDebounce,
  deriveSyncPhase,
  scanMarkers,
  shouldPromoteToRunning,
  type SyncEvidence,
  type SyncPhase,
} from "../../../app/main/wallet-program/sync-phase.js";

test("heights, silence and an outstanding scan give the phase", () => {
  const cases: [SyncEvidence, SyncPhase["phase"], number | null, boolean][] = [
    [{ status: "stopping", walletHeight: 1, daemonHeight: 500 }, "offline", null, true],
    [{ walletHeight: 0, daemonHeight: 500 }, "scanning", null, true],
    [{ walletHeight: null, daemonHeight: 500, rpcTimeoutStreak: 1 }, "connected", null, true],
    [{ walletHeight: null, daemonHeight: 500, rpcTimeoutStreak: 2 }, "scanning", null, false],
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

test("only a hanging server with an open wallet is a blackout", () => {
  const blackout = { blackout: true, observable: false };
  assert.deepEqual(classifyHeightPoll({ timedOut: true }), blackout);
  for (const poll of [{ timedOut: true, walletLoaded: false }, { answered: true }, {}]) {
    assert.deepEqual(classifyHeightPoll(poll), { blackout: false, observable: true });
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
  debounce.reset(true);
  assert.deepEqual(feed(false, false, false), ["maybe", "maybe", "no"]);
});

test("the last percentage stays until an answer says that the scan is over", () => {
  const hold = createPctHold();
  assert.equal(hold.apply(true, 42), 42);
  assert.equal(hold.apply(true, null), 42);
  assert.equal(hold.apply(false, null, false), 42);
  assert.equal(hold.apply(false, null), null);
  assert.equal(hold.apply(true, null), null);
});

test("a server is deaf when passes finish and no probe is answered", () => {
  const deafAfter = (...passes: number[]) => {
    const detector = createDeafRpcDetector();
    return passes.map((count) => detector.note("unanswered", count)).at(-1);
  };
  assert.equal(deafAfter(1, 1, 1, 1), true);
  assert.equal(deafAfter(0, 0, 0, 3), true);
  assert.equal(deafAfter(0, 0, 0, 2), false);
  assert.equal(deafAfter(9, 9, 9), false);

  const detector = createDeafRpcDetector();
  for (let i = 0; i < 3; i++) detector.note("unanswered", 3);
  assert.equal(detector.note("skipped", 3), false);
  assert.equal(detector.note("unanswered", 0), true);
  assert.equal(detector.note("answered", 9), false);
  assert.equal(detector.note("unanswered", 9), false);
});

test("the program's words tell a resync from a plain reorganisation", () => {
  const both = { syncing: true, fullScan: true };
  assert.deepEqual(scanMarkers("Wallet is getting FULLY resynced due to"), both);
  assert.deepEqual(scanMarkers("DETACHING blockchain on height 1"), { ...both, fullScan: false });
  assert.deepEqual(scanMarkers(null), { syncing: false, fullScan: false });
  const passes = "Refresh done, blocks received: 5\nrefresh done, blocks received: 5\n";
  assert.equal(countRefreshPasses(passes.repeat(2)), 2);
});

test("an answer promotes a living program, unless it is on its way out", () => {
  const alive = { procAlive: true, rpcAnswered: true };
  const promoted = (["stopped", "starting", "running", "stopping"] as const).filter((status) =>
    shouldPromoteToRunning({ ...alive, status }),
  );
  assert.deepEqual(promoted, ["stopped", "starting"]);
  assert.equal(shouldPromoteToRunning({ ...alive, procAlive: false, status: "stopped" }), false);
});
