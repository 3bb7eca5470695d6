import { createStubProgram } from "./stub-program.js";
import assert from "node:assert/strict";
import { type TestContext, test } from "node:test";
import { setTimeout as sleep } from "node:timers/promises";
import type { SimplewalletState } from "../../../../app/contract/records/zano.js";
import { getSimplewalletState } from "../../../../app/main/zano/program/state.js";
import { createSyncMonitor } from "../../../../app/main/zano/program/sync-monitor.js";

async function watch(t: TestContext) {
  const stub = await createStubProgram(t);
  let now = Math.round(performance.now());
  t.mock.method(performance, "now", () => now);
  const monitor = createSyncMonitor(stub.program);
  t.after(() => monitor.stop());
  const tickAfter = async (seconds: number) => {
    now += seconds * 1000;
    await monitor.tick();
  };
  return { stub, monitor, tickAfter };
}

function assertState(expected: Partial<SimplewalletState>): void {
  const state = getSimplewalletState();
  const names = Object.keys(expected) as (keyof SimplewalletState)[];
  assert.deepEqual(Object.fromEntries(names.map((name) => [name, state[name]])), expected);
}

test("during a scan the link tells how far it is, and the program is rarely asked", async (t) => {
  const { stub, tickAfter } = await watch(t);
  stub.wallet = 100;
  stub.link.read = 101;
  await tickAfter(0);
  assertState({ isScanning: true, walletHeight: 100, daemonHeight: 1000, transfersCount: 7 });
  for (let seconds = 3; seconds < 60; seconds += 3) {
    stub.link.read = 301 + seconds;
    await tickAfter(3);
    assertState({ walletHeight: 300 + seconds, isScanning: true, isSyncing: true });
  }
  assertState({ scanPct: 35, scanBlocksRemaining: 643 });
  assert.equal(stub.walletCalls, 1);
  stub.wallet = 357;
  await tickAfter(3);
  assert.equal(stub.walletCalls, 2);

  // Nothing is read any more, so there is nothing to interrupt.
  await tickAfter(31);
  await tickAfter(3);
  assert.equal(stub.walletCalls, 4);
  Object.assign(stub, { wallet: 999 });
  await tickAfter(3);
  assertState({ isScanning: false, isSyncing: false, scanPct: null, scanBlocksRemaining: null });
});

test("a long scan is saved every five minutes", async (t) => {
  const { stub, tickAfter } = await watch(t);
  stub.wallet = 100;
  await tickAfter(0);
  for (let minute = 1; minute <= 11; minute++) {
    stub.link.read = 100 + minute;
    await tickAfter(60);
    await sleep(20);
  }
  // Once a minute for its height, and twice to save.
  assert.equal(stub.walletCalls, 1 + 11 + 2);
});

test("the link tells what is wrong with the node", async (t) => {
  const { stub, tickAfter } = await watch(t);
  const cases: [keyof typeof stub.link, Partial<SimplewalletState>][] = [
    ["isNodeSilent", { daemonLinkDown: true, missesUpgrade: false, isNodeSyncing: false }],
    ["isRefused", { daemonLinkDown: false, missesUpgrade: true, isNodeSyncing: false }],
    ["isNodeBehind", { daemonLinkDown: false, missesUpgrade: false, isNodeSyncing: true }],
  ];
  const isFine = { daemonLinkDown: false, missesUpgrade: false, isNodeSyncing: false };
  for (const [trouble, expected] of cases) {
    Object.assign(stub.link, { [trouble]: true });
    await tickAfter(3);
    assertState(expected);
    Object.assign(stub.link, { [trouble]: false });
    for (let ticks = 0; ticks < 3; ticks++) await tickAfter(3);
    assertState(isFine);
  }
});

test("a node that is gone after a long sleep is reported as such", async (t) => {
  const { stub, monitor, tickAfter } = await watch(t);
  stub.link.isNodeSilent = true;
  for (const [napMs, resumeStale] of [
    [59_000, false],
    [61_000, true],
  ] as const) {
    monitor.noteWake(napMs);
    await tickAfter(3);
    assertState({ daemonLinkDown: true, resumeStale });
  }
  await tickAfter(100);
  assertState({ resumeStale: true });
  stub.link.isNodeSilent = false;
  await tickAfter(3);
  assertState({ daemonLinkDown: false, resumeStale: false });
});

test("a wallet that can't read the blocks after a hard fork misses an upgrade", async (t) => {
  const { stub, tickAfter } = await watch(t);
  Object.assign(stub, { node: 1010, hardForks: 9 });
  for (let seconds = 0; seconds <= 240; seconds += 20) {
    await tickAfter(20);
    assertState({ missesUpgrade: seconds >= 40, daemonLinkDown: false, syncStalled: false });
  }
  stub.wallet = 1010;
  await tickAfter(20);
  assertState({ missesUpgrade: false });
});

test("a program that answers nothing should be restarted after two minutes", async (t) => {
  const { stub, tickAfter } = await watch(t);
  await tickAfter(0);
  stub.wallet = "broken";
  for (let seconds = 20; seconds <= 120; seconds += 20) {
    await tickAfter(20);
    assertState({ walletUnresponsive: seconds >= 60, recoveryAdvised: seconds >= 120 });
  }
});

test("a tick that outlives its program changes nothing", async (t) => {
  const { stub, monitor } = await watch(t);
  const done = monitor.tick();
  while (!stub.walletCalls) await new Promise(setImmediate);
  monitor.stop();
  await done;
  assertState({ walletHeight: null });
});
