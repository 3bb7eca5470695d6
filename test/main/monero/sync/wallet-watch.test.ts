/*
 * Drives a wallet watch beat by beat and checks the state that it publishes. The tests change the
 * stub's heights between beats. Time moves only within a beat: by three seconds, and by four more
 * whenever a call is left without a reply. A number of beats therefore stands for a span of time,
 * and minutes of scanning pass quickly.
 */
import { watchStub } from "./stub-program.js";
import assert from "node:assert/strict";
import { test } from "node:test";
import type { MoneroState } from "../../../../app/contract/records/monero.js";
import { setConfig } from "../../../../app/main/config/config.js";
import { getMoneroState } from "../../../../app/main/monero/state.js";
import { markPendingFullScan } from "../../../../app/main/wallets/pending-full-scans.js";

/**
 * Compares just the named fields, so a test needn't spell out the rest of the state.
 */
function assertState(expected: Partial<MoneroState>): void {
  const state = getMoneroState();
  const names = Object.keys(expected) as (keyof MoneroState)[];
  assert.deepEqual(Object.fromEntries(names.map((name) => [name, state[name]])), expected);
}

test("a wallet reports how far it is behind its node, and its scan ends only when that is certain", async (t) => {
  const stub = await watchStub(t);
  // 500 of 1000 blocks give 50 % and 500 remaining, known after a single beat.
  stub.wallet = 500;
  await stub.beat();
  assertState({ walletHeight: 500, daemonHeight: 1000, isSyncing: true, isScanning: true });
  assertState({
    scanPct: 50,
    scanBlocksRemaining: 500,
    scanConfident: true,
    scanIsFullScan: false,
  });
  // Five blocks behind no longer counts as syncing, but the scan is held open for two beats and
  // ends on the third.
  stub.wallet = 995;
  for (let beat = 0; beat < 2; beat++) {
    await stub.beat();
    assertState({ isSyncing: false, isScanning: true, scanConfident: false, scanEtaMs: 0 });
  }
  await stub.beat();
  assertState({ isScanning: false, scanPct: null, scanEtaMs: null, scanBlocksRemaining: null });

  // A wallet that falls far behind again starts a new scan. This one ends in one beat, because the
  // wallet is level with its node and nothing is uncertain.
  stub.wallet = 500;
  for (let beat = 0; beat < 3; beat++) await stub.beat();
  assertState({ isScanning: true });
  stub.wallet = 1000;
  await stub.beat();
  assertState({ isScanning: false });
});

test("a wallet reads new blocks as soon as its node reports them", async (t) => {
  const stub = await watchStub(t);
  // The stub's wallet reaches the node's height just when it is told to refresh, so 1002 shows
  // that the watch asked for it.
  stub.reads = true;
  await stub.beat();
  stub.node = 1002;
  for (let beat = 0; beat < 3; beat++) await stub.beat();
  assertState({ walletHeight: 1002, daemonHeight: 1002, isScanning: false });
});

test("a wallet that has read all blocks of a node that is still syncing doesn't count as scanning", async (t) => {
  const stub = await watchStub(t);
  // The node's height is 1000 in all rows. Where `synchronized` is given it decides, even against
  // a target of 2 ** 50. Without it, a target above the height means syncing, and zero means not.
  const cases: [nodeInfo: object, isNodeSyncing: boolean][] = [
    [{ target_height: 1200, synchronized: false }, true],
    // A node that has just started has found no peers yet.
    [{ target_height: 0, synchronized: false }, true],
    [{ target_height: 0, synchronized: true }, false],
    [{ target_height: 1200 }, true],
    [{ target_height: 0 }, false],
    [{ target_height: 2 ** 50, synchronized: true }, false],
  ];
  for (const [nodeInfo, isNodeSyncing] of cases) {
    stub.nodeInfo = nodeInfo;
    for (let beat = 0; beat < 3; beat++) await stub.beat();
    assertState({ isNodeSyncing, daemonHeight: 1000, isScanning: false, isSyncing: false });
  }
});

test("a scan that continues after an unlock doesn't fall back", async (t) => {
  // The wallet had got to 5100 before the unlock. With the node at 10,000 that leaves 4900, which
  // must stay on show while the link passes 2100, 3100, 4100 and 5100 again. At 6100 the count
  // moves on to 3900.
  const stub = await watchStub(t, 5100);
  Object.assign(stub, { wallet: "reading", node: 10_000, fetched: 2100 });
  const shown: (number | null | undefined)[] = [];
  for (; stub.fetched! < 6000; stub.fetched! += 1000) {
    await stub.beat();
    shown.push(getMoneroState().scanBlocksRemaining);
  }
  assert.deepEqual(shown, [4900, 4900, 4900, 4900]);
  await stub.beat();
  assertState({ isScanning: true, scanBlocksRemaining: 3900 });
});

test("a wallet that replies late once doesn't count as scanning", async (t) => {
  const stub = await watchStub(t);
  await stub.beat();
  // Two beats pass without a reply, with the link one block short of the node. The late answer of
  // 1001 must leave no scan behind.
  Object.assign(stub, { wallet: "reading", fetched: 999 });
  await stub.beat();
  await stub.beat();
  stub.wallet = 1001;
  await stub.beat();
  assertState({ isScanning: false, walletHeight: 1001 });
});

test("the link to the node shows how a scan goes while the program doesn't reply", async (t) => {
  const stub = await watchStub(t);
  const startHeight = 1_000_000;
  const walletFile = "/wallets/savings";
  // The start height is the base of the percentage. From block 1,000,000 to the node's 2,000,000,
  // one minute's 20,000 blocks are 2 %, whereas counting from zero would show over 50 %.
  markPendingFullScan({ chain: "monero", walletFile, startedAt: 1, startHeight });
  setConfig({ monero: { lastWalletPath: walletFile } });
  t.after(() => setConfig({ monero: { lastWalletPath: "" } }));

  const minutesNeeded = 50;
  const blocksPerMinute = 20_000;
  Object.assign(stub, { wallet: "reading", node: startHeight + minutesNeeded * blocksPerMinute });
  const elapsedMinutes = () => stub.elapsedMs() / 60_000;
  while (elapsedMinutes() < 5) {
    // Blocks arrive in batches of a thousand.
    const blocks = Math.floor((elapsedMinutes() * blocksPerMinute) / 1000) * 1000;
    // After 0.125 minutes, 2500 blocks are due and 2000 have arrived, so the height stands still
    // between jumps and the estimate has to smooth that out.
    stub.fetched = startHeight + blocks;
    await stub.beat();
    const { scanEtaMs, scanPct, walletUnresponsive, syncStalled } = getMoneroState();
    assert.ok(!walletUnresponsive && !syncStalled, `given up after ${elapsedMinutes()} min`);
    // The first minute gives too few batches to judge the speed by.
    if (elapsedMinutes() < 1) continue;
    const minutesLeft = minutesNeeded - elapsedMinutes();
    // The tolerance shrinks with the time left: with 48 minutes to go the estimate may be 6
    // minutes off.
    assert.ok(Math.abs(scanEtaMs! / 60_000 - minutesLeft) < minutesLeft / 8, `${scanEtaMs}`);
    assert.ok(Math.abs(scanPct! - (100 * elapsedMinutes()) / minutesNeeded) < 2, `${scanPct}`);
  }
  // The program hasn't answered since the watch began, so there is progress but no wallet height.
  assertState({ isScanning: true, scanConfident: true, scanIsFullScan: true, walletHeight: null });

  // Nothing arrives any more, and the program does nothing either.
  const stuckAt = elapsedMinutes();
  // The advice must show on a single beat, within four minutes of the standstill, and not be
  // repeated on later beats.
  const advised: number[] = [];
  while (elapsedMinutes() < stuckAt + 4) {
    await stub.beat();
    if (getMoneroState().recoveryAdvised) advised.push(elapsedMinutes() - stuckAt);
  }
  assertState({ walletUnresponsive: true });
  assert.equal(advised.length, 1);
  assert.ok(advised[0]! < 4, `${advised[0]} min`);
});

test("saves a wallet when there is anything new to save, and pauses a long scan for it", async (t) => {
  const stub = await watchStub(t);
  // Returns the calls made in that span without the `get_` queries, so the expected strings hold
  // just what changes something. `eachBeat` runs after every beat.
  const minutes = async (count: number, eachBeat = () => {}) => {
    stub.calls = [];
    const end = stub.elapsedMs() + count * 60_000;
    for (; stub.elapsedMs() < end; eachBeat()) await stub.beat();
    return stub.calls.filter((call) => !call.startsWith("get_")).join(" ");
  };
  assert.equal(await minutes(0.9), "");
  // The wallet is saved once in these five minutes, as its height doesn't change. The new block at
  // 1001 then brings another save within a minute.
  assert.equal(await minutes(5), "store");
  stub.wallet = 1001;
  assert.equal(await minutes(1), "store");

  Object.assign(stub, { wallet: "reading", fetched: 2000, node: 1_000_000 });
  // A busy program can't save, so the link is cut, the wallet stored and the link joined again,
  // once in eleven minutes. While it is cut the stub's `fetched` is null and must not be counted
  // up.
  const scanned = await minutes(11, () => {
    if (stub.fetched) stub.fetched += 100;
  });
  assert.equal(scanned, "cut store join");
  assertState({ isScanning: true, walletUnresponsive: false });
});

test("reports a node that is gone, and rarely asks a wallet that is up to date", async (t) => {
  const stub = await watchStub(t);
  for (let beat = 0; beat < 30; beat++) await stub.beat();
  // Thirty beats with ten queries: on average the wallet is asked on one beat in three.
  assert.equal(stub.calls.filter((call) => call === "get_height").length, 10);
  stub.node = null;
  // The stub now drops the node's connections. The wallet still answers, so it must not get the
  // blame.
  for (let beat = 0; beat < 6; beat++) await stub.beat();
  assertState({ nodeUnreachable: true, walletUnresponsive: false, isScanning: false });
  stub.node = 1010;
  await stub.beat();
  assertState({ nodeUnreachable: false, daemonHeight: 1010, isScanning: true });
});
