/*
 * Checks when a lost, stalled or disconnected backend is restarted, and on which node. A fake
 * bridge answers from the shared variables below and logs each start and stop with its time. The
 * tests report program states to keepProgramRunning, let mocked seconds pass and compare the log.
 * Each test must call begin before it reports anything, because begin installs the mocked clock
 * that the log and the delays depend on.
 */
import "../../../support/blank-document.js";
import assert from "node:assert/strict";
import { beforeEach, test, type TestContext } from "node:test";
import type { SimplewalletState } from "../../../../app/contract/records/zano.js";
import { KNOWN_NODES } from "../../../../app/renderer/zano/constants.js";
import { keepProgramRunning, retrySyncNow } from "../../../../app/renderer/zano/backend/restart.js";
import { noteProgramState } from "../../../../app/renderer/zano/backend/program-state.js";
import { setSessionPassword, state } from "../../../../app/renderer/zano/state.js";

const config = { lastWalletPath: "/w/a.zan", daemonAddress: "", autoSelectNode: false };
let backend: SimplewalletState;
let canStart: boolean;
/** The addresses of the nodes that respond. */
let reachable: string[];
/** The requests to the backend, each with the seconds since the test began. */
let asked: string[];
let beganAt: number;

/**
 * Logs whole seconds since the start of the test, so "start 7" is a start requested 7 seconds in.
 */
const note = (what: string) => asked.push(`${what} ${Math.round((Date.now() - beganAt) / 1000)}`);

Object.assign(globalThis, {
  zano: {
    configGet: async () => config,
    onConfigChange() {},
    configSet: async (change: object) => Object.assign(config, change),
    sessionCache: async () => ({ ok: true }),
    groupsUpdateMember: async () => ({ ok: true }),
    simplewalletResolveExe: async () => ({ resolved: "/bin/simplewallet", candidates: [] }),
    simplewalletState: async () => backend,
    // A call without an address asks about the configured node, so changing `config` also changes
    // which node is tested.
    daemonGetinfo: async ({ daemonAddress = config.daemonAddress } = {}) => ({
      ok: reachable.includes(daemonAddress),
      height: 9,
    }),
    async simplewalletStart() {
      // The request is logged before it can fail, so `asked` counts failed attempts as well.
      note("start");
      if (!canStart) throw new Error("No node");
      backend = { status: "running" };
      return { ok: true };
    },
    async simplewalletStop() {
      note("stop");
      backend = { status: "stopped" };
    },
    walletRpc: async () => ({ ok: true, data: {} }),
  },
});

/**
 * Advances the clock one second at a time. The real setImmediate turns in between let the awaited
 * calls finish and set their next timer before the following second. One large tick would leave no
 * room for that.
 */
async function pass(t: TestContext, seconds: number): Promise<void> {
  for (let second = 0; second < seconds; second++) {
    t.mock.timers.tick(1000);
    for (let turn = 0; turn < 30; turn++) await new Promise(setImmediate);
  }
}

/**
 * Mocks only setTimeout and Date, because `pass` needs the real setImmediate. The running state
 * reported here means that a stopped state afterwards counts as a loss.
 */
function begin(t: TestContext): void {
  t.mock.method(console, "warn", () => {});
  t.mock.timers.enable({ apis: ["setTimeout", "Date"], now: beganAt });
  keepProgramRunning({ status: "running" });
}

beforeEach(() => {
  // Hours after the previous test, so that its attempts no longer count.
  beganAt = (beganAt ?? Date.now()) + 10 ** 7;
  asked = [];
  backend = { status: "stopped" };
  canStart = true;
  Object.assign(config, { daemonAddress: KNOWN_NODES[0]!.address, autoSelectNode: false });
  reachable = [config.daemonAddress];
  state.intentionalBackendStop = false;
  // Without a session password no restart takes place, as the locked wallet below shows, so each
  // test begins with one.
  setSessionPassword("secret");
});

test("restarts a lost backend until it runs, from the third attempt on with a node that responds", async (t) => {
  begin(t);
  canStart = false;
  reachable = [KNOWN_NODES[2]!.address];
  keepProgramRunning({ status: "stopped" });
  await pass(t, 20);
  // The delays before the attempts are 2, 5, 15 and 30 seconds, then 60 each time, which gives 2,
  // 7, 22, 52, 112, 172 and 232. The first two attempts keep the configured node.
  assert.deepEqual(asked, ["start 2", "start 7"]);
  assert.equal(config.daemonAddress, KNOWN_NODES[0]!.address);
  await pass(t, 160);
  assert.deepEqual(asked.slice(2), ["start 22", "start 52", "start 112", "start 172"]);
  assert.equal(config.daemonAddress, KNOWN_NODES[2]!.address);

  canStart = true;
  await pass(t, 120);
  // The attempt at 232 succeeds, and no other follows in the remaining time.
  assert.deepEqual(asked.slice(6), ["start 232"]);
  // A program that was started on a dead node looks healthy for a while.
  keepProgramRunning(backend);
  backend = { status: "stopped" };
  keepProgramRunning({ status: "stopped" });
  // The short run didn't reset the delay: the next attempt comes after 60 seconds and not after 2.
  await pass(t, 59);
  assert.equal(asked.length, 7);
  await pass(t, 1);
  assert.equal(asked.length, 8);
});

const reasonsToWait = {
  "the user stopped it": () => (state.intentionalBackendStop = true),
  "the wallet was locked": () => setSessionPassword(),
  "it is running again": () => (backend = { status: "running" }),
  "a rescan is using the wallet": () => (state.rescanInProgress = true),
};
// Each reason arises after the loss was reported but before the first attempt is due at 2 seconds.
// The attempt therefore has to check the situation again when its timer fires.
for (const [what, happen] of Object.entries(reasonsToWait)) {
  test(`doesn't restart the backend when ${what}`, async (t) => {
    // beforeEach doesn't reset this flag, so a rescan left on here would block the restarts in
    // later tests.
    t.after(() => (state.rescanInProgress = false));
    begin(t);
    keepProgramRunning({ status: "stopped" });
    happen();
    await pass(t, 10);
    assert.deepEqual(asked, []);
  });
}

test("starts a program that ended because of a full disk only when the user asks", async (t) => {
  begin(t);
  keepProgramRunning({ status: "stopped", isDiskFull: true });
  await pass(t, 100);
  assert.deepEqual(asked, []);
  await retrySyncNow();
  // The backend is already stopped, so the request adds a single start and no stop.
  assert.equal(asked.length, 1);
});

test("leaves a program without its node alone until another node responds", async (t) => {
  begin(t);
  const [first, second, third] = KNOWN_NODES.map(({ address }) => address);
  const lost = { status: "running", daemonLinkDown: true, daemonAddress: first } as const;
  // Repeats the same record every 10 seconds, because an outage is judged by how long the reports
  // of it go on.
  const report = async (record: SimplewalletState, seconds: number) => {
    backend = record;
    noteProgramState(record);
    for (let passed = 0; passed < seconds; passed += 10) {
      keepProgramRunning(backend);
      await pass(t, 10);
    }
  };
  // While the node responds, the program reconnects by itself.
  await report(lost, 300);
  reachable = [];
  // With no node responding, a restart would gain nothing, so the program and the configured node
  // are left alone.
  await report(lost, 300);
  assert.deepEqual([asked, config.daemonAddress], [[], first]);

  reachable = [third!];
  // Another node responds now, but a restart would interrupt the payment, so it has to wait until
  // the flag is cleared.
  state.sendInProgress = true;
  await report(lost, 100);
  assert.deepEqual(asked, []);
  state.sendInProgress = false;
  // A first scan goes on with the other node.
  await report({ ...lost, scanIsFullScan: true }, 100);
  // A change of node takes two requests, a stop and a start.
  assert.equal(asked.length, 2);
  assert.equal(config.daemonAddress, third);

  // After a sleep the main process knows that the connection is dead, even while a start waits for its node.
  reachable = [second!];
  config.autoSelectNode = true;
  asked = [];
  const before = Date.now();
  // One report is enough here, whereas the earlier outages without `resumeStale` were reported for
  // much longer.
  await report({ ...lost, status: "starting", daemonAddress: third, resumeStale: true }, 10);
  assert.equal(asked.length, 2, `after ${Date.now() - before} ms`);
  assert.equal(config.daemonAddress, second);
});

const [offered, other] = KNOWN_NODES.map(({ address }) => address);
/**
 * The last value is the number of seconds until the node is given up. Infinity marks a node that
 * is kept however long the outage lasts.
 */
const outages: [whose: string, node: string, isAuto: boolean, leavesAfterS: number][] = [
  ["chosen automatically", offered!, true, 10],
  ["that the user picked from the list", offered!, false, 210],
  ["that the user typed", "own.example:10500", false, Infinity],
];
for (const [whose, node, autoSelectNode, leavesAfterS] of outages) {
  test(`${leavesAfterS < Infinity ? `leaves a node after ${leavesAfterS} s` : "never leaves a node"} ${whose}, after a sleep`, async (t) => {
    begin(t);
    Object.assign(config, { daemonAddress: node, autoSelectNode });
    reachable = [other!];
    const lost = { daemonLinkDown: true, resumeStale: true, daemonAddress: node };
    backend = { status: "running", ...lost };
    let seconds = 0;
    // The other node responds all the time, so only the origin of the configured node decides when
    // the loop ends. It runs in steps of 10 seconds and stops at 900 for a node that is never
    // left.
    for (; seconds < 900 && config.daemonAddress === node; seconds += 10) {
      keepProgramRunning(backend);
      await pass(t, 10);
    }
    assert.equal(seconds, Math.min(leavesAfterS, 900));
    if (leavesAfterS < Infinity) return;
    // A program that has ended is started again, on the same node.
    backend = { status: "stopped" };
    canStart = false;
    keepProgramRunning(backend);
    await pass(t, 300);
    // More than three attempts have failed by now. A node from the list would have been replaced
    // at the third, but the typed one must stay.
    assert.ok(asked.length > 3);
    reachable = [node];
    canStart = true;
    // Attempts are at most 60 seconds apart, so one is sure to fall within this time.
    await pass(t, 60);
    assert.deepEqual([backend.status, config.daemonAddress], ["running", node]);
  });
}

test("restarts a stalled wallet once on its own and then only at the user's request, on the same node", async (t) => {
  begin(t);
  // No node responds, which shows that the restart of a stalled wallet doesn't wait for one.
  reachable = [];
  const stuck = { status: "running", syncStalled: true, recoveryAdvised: true } as const;
  backend = stuck;
  keepProgramRunning(backend);
  await pass(t, 3);
  assert.deepEqual(asked, ["stop 2", "start 2"]);

  // The fake start has set the state to running, so the stall has to be put back before it is
  // reported again.
  backend = stuck;
  keepProgramRunning(backend);
  await pass(t, 60);
  assert.equal(asked.length, 2);
  for (let retry = 0; retry < 3; retry++) await retrySyncNow();
  // Each of the three requests adds a stop and a start to the first two entries: 2 + 3 × 2 = 8.
  assert.equal(asked.length, 8);
  assert.equal(config.daemonAddress, KNOWN_NODES[0]!.address);
});
