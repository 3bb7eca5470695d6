/*
 * Drives scheduleRefresh and followConnection against a fake connection, with setTimeout mocked
 * and performance.now reading a variable, so that each refresh happens at an exact time.
 * openSession installs a session in shared module state and records the clock whenever the
 * session's followUp runs, which is what the tests count as a refresh. Tests then schedule work or
 * emit connection events, move time with passTime and compare the recorded times or the shared
 * state. The clock carries on from test to test, so times are compared as differences from a
 * start.
 */
import assert from "node:assert/strict";
import { EventEmitter } from "node:events";
import { afterEach, beforeEach, mock, test } from "node:test";
import { HDKey } from "@scure/bip32";
import type { ElectrumManager } from "../../../../app/main/bitcoin/electrum/manager.js";
import { createClaims } from "../../../../app/main/bitcoin/engine/claims.js";
import { followConnection, scheduleRefresh } from "../../../../app/main/bitcoin/engine/refresh.js";
import {
  type BitcoinSession,
  DEFAULT_TIMING,
  getBitcoinState,
  resetState,
  setSession,
} from "../../../../app/main/bitcoin/engine/session.js";
import { answeredError } from "../../../../app/main/request-errors.js";

const SERVER = { host: "one", port: 1 };
const HEADERS = "blockchain.headers.subscribe";
const ADDRESS = "blockchain.scripthash.subscribe";
const root = HDKey.fromMasterSeed(new Uint8Array(32).fill(1));

let now = 0;
beforeEach(() => {
  // Only setTimeout is mocked. settle depends on a real setImmediate and would hang if that were
  // mocked too.
  mock.timers.enable({ apis: ["setTimeout"] });
  mock.method(performance, "now", () => now);
  mock.method(console, "log", () => {});
  mock.method(console, "warn", () => {});
});
afterEach(() => {
  setSession(null);
  mock.timers.reset();
  mock.restoreAll();
});

/** Runs everything that doesn't wait for a timer. */
async function settle(): Promise<void> {
  // One turn isn't enough, because a chain of awaited replies can need several turns before it
  // comes to rest.
  for (let turn = 0; turn < 30; turn++) await new Promise((resolve) => setImmediate(resolve));
}

async function passTime(ms: number): Promise<void> {
  // The clock moves before the timers fire, so a callback sees the time at the end of the step: a
  // timer due after 400 ms records 1000 if the step is 1000. Tests that need finer times take
  // smaller steps.
  now += ms;
  mock.timers.tick(ms);
  await settle();
}

/** Opens a wallet on a connection that replies as the test says, and counts its refreshes. */
function openSession({ answer = () => null }: { answer?: (method: string) => unknown } = {}) {
  // A real EventEmitter lets the tests emit the status and notification events that
  // followConnection listens for.
  const manager = Object.assign(new EventEmitter(), {
    connected: true,
    currentServer: SERVER,
    // Being async turns an error thrown by answer into a rejected request, as a failed reply would
    // be.
    request: async (method: string) => answer(method),
    leaveServer: async () => {},
  });
  const refreshes: number[] = [];
  const session = {
    network: "signet",
    root,
    manager,
    timing: DEFAULT_TIMING,
    accountNodes: new Map(),
    txCache: new Map(),
    pending: [],
    paymentsOnTheirWay: {
      settle: () => {},
      view: () => ({}),
      followUp: () => void refreshes.push(now),
    },
    claims: createClaims(manager as unknown as ElectrumManager, [SERVER], DEFAULT_TIMING),
    stage: "nothing",
    refreshFailures: 0,
  } as unknown as BitcoinSession;
  // The session and state are shared by the module, so a second openSession takes the place of the
  // first.
  setSession(session);
  resetState({ status: "connecting" });
  followConnection(session, manager as unknown as ElectrumManager);
  return { session, manager, refreshes };
}

test("the earliest refresh wins, and a burst of requests causes only one", async () => {
  // The time and delay of each request, and the times of the refreshes.
  const cases: [requests: [at: number, delayMs?: number][], due: number[]][] = [
    [
      [
        [0, 400],
        [0, 0],
      ],
      [0],
    ],
    [
      [
        [0, 0],
        [0, 400],
      ],
      [0],
    ],
    [[[0], [100], [200], [300]], [400]],
    [[[0, 5_000], [100]], [500]],
    [[[0, -5]], [0]],
  ];
  for (const [requests, due] of cases) {
    const { session, refreshes } = openSession();
    const started = now;
    for (const [at, delayMs] of requests) {
      if (started + at > now) await passTime(started + at - now);
      scheduleRefresh(session, delayMs);
    }
    // Lets a refresh that is due at once run before the clock moves, so that it is recorded as 0
    // and not as 100.
    await passTime(0);
    // Six seconds in all, which is past the longest delay of 5000 ms, so a request that was
    // overtaken would show up as a second refresh.
    for (let step = 0; step < 60; step++) await passTime(100);
    assert.deepEqual(
      refreshes.map((at) => at - started),
      due,
      JSON.stringify(requests),
    );
  }
});

test("requests during a refresh cause one more after it", async () => {
  // Replies are held back here until the test releases them, which keeps the first refresh running
  // while more requests come in.
  const answers: (() => void)[] = [];
  const { session, refreshes } = openSession({
    answer: () => new Promise((resolve) => answers.push(() => resolve(null))),
  });
  for (let request = 0; request < 3; request++) {
    scheduleRefresh(session, 0);
    await passTime(0);
  }
  for (const answer of answers) answer();
  await settle();
  assert.equal(refreshes.length, 1);
  // The refresh that was asked for meanwhile doesn't start with the end of the first one but 400
  // ms later, so it is still missing after 399.
  await passTime(399);
  assert.equal(refreshes.length, 1);
  // Eight more seconds show that the two requests made during the first refresh were merged into
  // one.
  for (let step = 0; step < 20; step++) await passTime(400);
  assert.equal(refreshes.length, 2);
});

test("asks a connection again when its first request fails, and then follows it", async () => {
  // The first two header requests fail and the third succeeds. The retries come after 2 and then 5
  // seconds.
  let failures = 2;
  const { manager, refreshes } = openSession({
    answer: (method) => {
      if (method !== HEADERS) return null;
      if (failures-- > 0) throw answeredError("Electrum error: <b>no headers</b>");
      return { height: 7 };
    },
  });
  manager.emit("status", { state: "connected", server: SERVER });
  // splice counts the refreshes and empties the list in one step, so the later counts start from
  // zero.
  assert.equal(refreshes.splice(0).length, 1, "pending payments don't wait for the first refresh");
  await settle();
  // The pattern is anchored at the start, so the message has to open with the application's
  // wording and not with the server's text.
  assert.match(getBitcoinState().lastError!, /^The server answered a request with an error, so/);
  await passTime(2_000);
  assert.equal(getBitcoinState().tipHeight, null);
  await passTime(5_000);
  // The successful header reply leads to a refresh without delay, which needs one more pass of the
  // timers.
  await passTime(0);
  assert.equal(refreshes.length, 1);
  const { tipHeight, lastError, status, server } = getBitcoinState();
  assert.deepEqual([tipHeight, lastError, status, server], [7, null, "running", SERVER]);

  // A new block, a changed address and an unknown notification come together. The height is taken
  // from the first, and one refresh follows for all three.
  manager.emit("notification", HEADERS, [{ height: 8 }]);
  manager.emit("notification", ADDRESS, ["hash", "status"]);
  manager.emit("notification", "server.news", []);
  await passTime(400);
  assert.equal(getBitcoinState().tipHeight, 8);
  assert.equal(refreshes.length, 2);
  manager.emit("status", { state: "reconnecting" });
  // A lost connection clears the server but leaves the status as it was. Only the next connection
  // sets it back to scanning, until the server has replied.
  assert.deepEqual([getBitcoinState().status, getBitcoinState().server], ["running", null]);
  manager.emit("status", { state: "connected", server: SERVER });
  assert.equal(getBitcoinState().status, "scanning", "the server hasn't said anything yet");
  await settle();
  await passTime(0);
  assert.equal(getBitcoinState().status, "running");
});

test("retries a failed refresh, after longer and longer pauses", async () => {
  const { session, refreshes } = openSession({
    // A status other than null marks an address as used, so its history is requested next, and an
    // object in place of a list makes that refresh fail.
    answer: (method) => (method === ADDRESS ? "used" : {}),
  });
  session.stage = "complete";
  const started = now;
  scheduleRefresh(session, 0);
  await passTime(0);
  for (let second = 0; second < 300; second++) await passTime(1_000);
  // The first pause has no predecessor and is measured from the start. The refreshes come at 0, 2,
  // 7, 22, 52, 112, 172, 232 and 292 seconds, and a tenth would come at 352, after the 300 seconds
  // that pass here.
  const pauses = refreshes.map((at, index) => (at - (refreshes[index - 1] ?? started)) / 1_000);
  assert.deepEqual(pauses, [0, 2, 5, 15, 30, 60, 60, 60, 60]);
  assert.equal(
    getBitcoinState().lastError,
    "The server sent something that is not the history of an address",
  );
});

test("discards what was read for a wallet that was closed meanwhile", async () => {
  const answers: (() => void)[] = [];
  const { session, refreshes } = openSession({
    answer: () => new Promise((resolve) => answers.push(() => resolve(null))),
  });
  scheduleRefresh(session, 0);
  await passTime(0);
  const other = openSession();
  // Taken after the second wallet has reset the state. The later comparison is by identity, so
  // even replacing the state with an equal object would fail the test.
  const state = getBitcoinState();
  for (const answer of answers) answer();
  await settle();
  assert.equal(session.stage, "nothing");
  assert.equal(getBitcoinState(), state);
  assert.deepEqual([refreshes, other.refreshes], [[], []]);
});
