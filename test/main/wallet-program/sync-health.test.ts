/*
 * Checks when a wallet counts as unresponsive or stalled and when a restart is advised.
 * `createPatient` wraps the health model with a clock that moves only through `after`, so hours
 * pass at once and limits can be tested to the second. Each test is one story in which the order
 * of the samples matters, because every sample builds on the state left by those before it.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import {
  createSyncHealth,
  type HealthSample,
} from "../../../app/main/wallet-program/sync-health.js";

/** A health model with a clock that only the test moves on. */
function createPatient() {
  let now = 0;
  // The two clocks differ by a fixed amount, so a time taken from the wrong one would show up in
  // the results.
  const health = createSyncHealth({ monotonic: () => now, wallclock: () => 1_000_000 + now });
  return {
    ...health,
    after(seconds: number, input: HealthSample = {}) {
      // The clock moves before the sample is taken, so `after(60)` describes the state at the end
      // of that minute. Without an input, the sample is a poll that got no answer.
      now += seconds * 1000;
      return health.sample(input);
    },
  };
}

test("a wallet that has never replied is starting up, not silent", () => {
  const patient = createPatient();
  // Silence is counted from the last answer. There is none yet, so `silentMs` stays null however
  // long this takes.
  for (let minute = 0; minute < 10; minute++) {
    const { unresponsive, recoveryAdvised, silentMs } = patient.after(60);
    assert.deepEqual([unresponsive, recoveryAdvised, silentMs], [false, false, null]);
  }
});

test("silence makes a wallet unresponsive, and then advises one restart per episode", () => {
  const patient = createPatient();
  for (let episode = 0; episode < 2; episode++) {
    // The answer ends the episode before, so the second round must advise a restart again. Counted
    // from here, the wallet is unresponsive at 60 seconds and a restart is advised at 120, but not
    // once more at 150.
    const answered = patient.after(5, { rpcAnswered: true });
    assert.deepEqual([answered.unresponsive, answered.silentMs], [false, 0]);
    assert.equal(patient.after(59).unresponsive, false);
    assert.equal(patient.after(1).unresponsive, true);
    assert.equal(patient.after(59).recoveryAdvised, false);
    assert.equal(patient.after(1).recoveryAdvised, true);
    const later = patient.after(30);
    assert.deepEqual([later.unresponsive, later.recoveryAdvised], [true, false]);
  }
});

test("a recent sign of work excuses silence", () => {
  const patient = createPatient();
  patient.after(0, { rpcAnswered: true });
  // The activity is seen at second 100 and excuses silence up to and including second 220. One
  // second later the silence has long passed both limits, so both flags are set at once.
  assert.equal(patient.after(100, { activity: true }).unresponsive, false);
  assert.equal(patient.after(120).unresponsive, false);
  const { unresponsive, recoveryAdvised } = patient.after(1);
  assert.deepEqual([unresponsive, recoveryAdvised], [true, true]);
});

test("nothing excuses a broken connection", () => {
  const patient = createPatient();
  patient.after(0, { rpcAnswered: true, walletHeight: 0, pendingFullScan: true });
  // Activity and a pending scan would each excuse silence, but here one second is enough to advise
  // a restart.
  const input = { transportBroken: true, activity: true, pendingFullScan: true };
  const { unresponsive, recoveryAdvised } = patient.after(1, input);
  assert.deepEqual([unresponsive, recoveryAdvised], [true, true]);
});

test("doesn't give up on a restore before its first blocks", () => {
  const patient = createPatient();
  const pendingFullScan = true;
  patient.after(0, { rpcAnswered: true, walletHeight: 0, pendingFullScan });
  // Ten minutes without an answer are accepted while the height is still 0. Once it has reached 7,
  // the usual 120 seconds apply even though the scan is still pending.
  assert.equal(patient.after(600, { pendingFullScan }).recoveryAdvised, false);
  patient.after(0, { rpcAnswered: true, walletHeight: 7, pendingFullScan });
  assert.equal(patient.after(120, { pendingFullScan }).recoveryAdvised, true);
});

test("a height that stands still while behind is a stall, even when polls are missed", () => {
  const patient = createPatient();
  const at = (walletHeight: number) => ({ rpcAnswered: true, behind: true, walletHeight });
  patient.after(0, at(500));
  // The limit is 90 seconds without a higher height: 89 are fine, one more is a stall. The rise to
  // 501 starts the count again, and the 90 seconds after it count although that poll got no
  // answer.
  assert.equal(patient.after(89, at(500)).stalled, false);
  assert.equal(patient.after(1, at(500)).stalled, true);
  assert.equal(patient.after(3, at(501)).stalled, false);
  assert.equal(patient.after(90).stalled, true);
  assert.equal(patient.after(1, { activity: true }).stalled, false);
  assert.equal(patient.after(0, { ...at(501), behind: false }).stalled, false);
  // A fall from 501 to 3 is no progress but a new beginning, so the time of the last progress is
  // forgotten.
  const detached = patient.after(0, at(3));
  assert.deepEqual([detached.stalled, detached.lastHeightProgressAt], [false, null]);
});

test("time without any poll counts only towards a wedged program", () => {
  const patient = createPatient();
  const blind = { observable: false };
  patient.after(0, { rpcAnswered: true, walletHeight: 500, behind: true });
  patient.after(1, blind);
  // Three minutes after the answer `silentMs` is still 0, since nobody asked the wallet. The time
  // without polls has its own limit of 180 seconds, counted from the first such sample, which the
  // next second reaches.
  const early = patient.after(179, blind);
  assert.deepEqual([early.unresponsive, early.stalled, early.silentMs], [false, false, 0]);
  const wedged = patient.after(1, blind);
  assert.deepEqual([wedged.unresponsive, wedged.recoveryAdvised], [true, true]);
  assert.equal(patient.after(1, blind).recoveryAdvised, false);
  // A pending full scan excuses even this state.
  assert.equal(patient.after(1, { ...blind, pendingFullScan: true }).unresponsive, false);
});

test("waking up restarts the countdowns and keeps the history", () => {
  const patient = createPatient();
  const { lastAnswerAt } = patient.after(0, { rpcAnswered: true });
  // Eight hours of sleep look like silence, and so a restart is advised.
  assert.equal(patient.after(8 * 3600).recoveryAdvised, true);
  patient.noteResume();
  // Silence is now counted from the wake-up, while the time of the last answer is kept. The 119
  // seconds that follow make 120, and a restart can be advised anew. Only `reset` forgets the
  // answer.
  const awake = patient.after(1);
  assert.deepEqual([awake.lastAnswerAt, awake.silentMs], [lastAnswerAt, 1000]);
  assert.equal(patient.after(119).recoveryAdvised, true);
  patient.reset();
  assert.equal(patient.after(0).lastAnswerAt, null);
});
