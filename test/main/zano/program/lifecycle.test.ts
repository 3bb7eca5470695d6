import { fillDisk } from "../../../support/full-disk.js";
import { controlWaits } from "../../../support/long-waits.js";
import { until } from "../../../support/until.js";
import { prepareZanoWallet } from "../../../support/zano-wallet.js";
import assert from "node:assert/strict";
import fileSystem, { readFileSync, writeFileSync } from "node:fs";
import { createServer } from "node:http";
import { syncBuiltinESMExports } from "node:module";
import { type TestContext, test } from "node:test";
import { setTimeout as sleep } from "node:timers/promises";
import {
  clearStartArgs,
  getActiveJwtSecret,
  getProcessInstance,
  getSimplewalletState,
  isManagedProcessRunning,
  type LaunchArguments,
  onProcessEvent,
  runningWalletRpcUrl,
  startSimplewallet,
  stopSimplewallet,
  storeWallet,
  waitForWalletRpcReady,
  walletRpcCall,
} from "../../../../app/main/zano/program/index.js";
import type { ProcessEvent } from "../../../../app/main/zano/program/program.js";
import { getSyncMonitor } from "../../../../app/main/zano/program/sync-monitor.js";

const status = () => getSimplewalletState().status;

function listenToPrograms(t: TestContext): ProcessEvent[] {
  const events: ProcessEvent[] = [];
  onProcessEvent((event) => events.push(event));
  t.after(() => onProcessEvent(null));
  return events;
}

const countSpawned = (events: ProcessEvent[]) =>
  events.filter((event) => event.type === "spawned").length;

test("opens a wallet, calls it and closes it", async (t) => {
  const { launch, wallet, network } = await prepareZanoWallet(t);
  const events = listenToPrograms(t);
  network.fund(wallet.address, 20_000n * 10n ** 12n + 1n);
  network.mine();
  const instance = getProcessInstance() + 1;
  const { walletFile, password } = launch;

  await startSimplewallet(launch);
  assert.deepEqual(events, [{ type: "spawned", instance, walletFile, password }]);
  assert.equal(status(), "starting");
  const ready = await waitForWalletRpcReady(launch);
  const url = runningWalletRpcUrl();
  assert.deepEqual(ready, { ok: true, url, address: wallet.address });
  assert.deepEqual(events[1], { type: "password-accepted", instance });
  assert.equal(getSimplewalletState().passwordVerified, true);
  clearStartArgs();
  void getSyncMonitor()!.tick();
  await until("the wallet runs", () => status() === "running");

  const balance = async () => {
    const { result } = await walletRpcCall({ method: "getbalance" });
    return (result as { balance: unknown }).balance;
  };
  while (!(await balance())) await sleep(20);
  // More than a number can hold exactly.
  assert.equal(await balance(), "20000000000000001");
  const before = readFileSync(walletFile);
  await storeWallet();
  assert.ok(!before.equals(readFileSync(walletFile)));

  const stops = [stopSimplewallet(), stopSimplewallet()];
  assert.deepEqual([status(), getActiveJwtSecret()], ["stopping", null]);
  assert.equal(await stops[0], await stops[1]);
  assert.equal((await stops[0]!).exited, true);
  assert.deepEqual([status(), getSimplewalletState().lastExitCode], ["stopped", 0]);
  await assert.rejects(balance, {
    message: "No Zano wallet backend is running.",
    code: "ECONNREFUSED",
  });
  assert.deepEqual(
    [events.length, getProcessInstance(), runningWalletRpcUrl()],
    [2, instance, null],
  );
  assert.deepEqual(await stopSimplewallet(), { exited: true, ms: 0 });
});

test("a wallet that scans before it was asked anything is open, although it answers nothing", async (t) => {
  const { launch, wallet, network } = await prepareZanoWallet(t, { speed: 1000 });
  network.misbehave(wallet.address, { scanMs: 600_000 });
  network.mine(300_000);
  await startSimplewallet(launch);
  // The first probe comes after the program has begun to read blocks.
  await until("the wallet scans", () => (getSimplewalletState().syncHeight ?? 0) > 0);
  const url = runningWalletRpcUrl();
  const ready = await waitForWalletRpcReady(launch);
  assert.deepEqual(ready, { ok: true, url, address: wallet.address, busy: true });
});

test("recognises a wrong password, whatever it is", async (t) => {
  const { launch } = await prepareZanoWallet(t);
  for (const password of ["password", "1"]) {
    await startSimplewallet({ ...launch, password });
    await assert.rejects(
      waitForWalletRpcReady(launch),
      /^Error: simplewallet exited before RPC became ready \(exit 1\)\.[^]*\binvalid password\b/,
    );
    assert.equal(getSimplewalletState().passwordVerified, false);
    assert.equal(status(), "stopped");
  }
});

test("another program that takes the port while the wallet loads isn't mistaken for it", async (t) => {
  const { launch } = await prepareZanoWallet(t, { speed: 2 });
  const events = listenToPrograms(t);
  await startSimplewallet(launch);
  let calls = 0;
  const stranger = createServer((_, response) => {
    calls += 1;
    response.end('{"result":{"address":"ZxStranger","current_height":1}}');
  }).listen(launch.rpcBindPort, "127.0.0.1");
  t.after(() => stranger.close().closeAllConnections());
  await assert.rejects(waitForWalletRpcReady(launch), {
    message: "Another program took the port that was meant for Zano's wallet program. Try again.",
  });
  assert.deepEqual([calls, countSpawned(events)], [0, 1]);
});

/** Starts a program that crashes in its first scan. */
async function startAndCrash(t: TestContext, minNodeHeight?: number) {
  const { launch, wallet, network } = await prepareZanoWallet(t);
  const events = listenToPrograms(t);
  network.misbehave(wallet.address, { silent: true, crashInScan: true });
  await startSimplewallet({ ...launch, minNodeHeight });
  const ready = waitForWalletRpcReady(launch);
  await until("the program crashes", () => status() === "stopped");
  network.misbehave(wallet.address);
  return { ready, address: wallet.address, events };
}

test("a crash in the first scan doesn't end the start", async (t) => {
  const endWait = controlWaits(t);
  const { ready, address, events } = await startAndCrash(t);
  assert.equal(endWait(2_000), true);
  assert.deepEqual(await ready, { ok: true, url: runningWalletRpcUrl(), address });
  assert.equal(countSpawned(events), 2);
});

test("a stop ends a start that waits for its next try", async (t) => {
  const { ready } = await startAndCrash(t);
  assert.deepEqual(await stopSimplewallet(), { exited: true, ms: 0 });
  assert.deepEqual(await ready, { ok: false, stopped: true });
  assert.equal(isManagedProcessRunning(), false);
});

test("a crashed program isn't restarted on a node that is far behind, and the start says why", async (t) => {
  const endWait = controlWaits(t);
  const { ready, events } = await startAndCrash(t, 1_001);
  assert.equal(endWait(2_000), true);
  await assert.rejects(ready, /^Error: The node 127\.0\.0\.1:\d+ is far behind, at block 1,000\. /);
  assert.equal(countSpawned(events), 1);
});

test("on a full disk, a first scan is saved only when there is room again", async (t) => {
  const { launch, wallet, network } = await prepareZanoWallet(t);
  const free = fillDisk(t);
  network.misbehave(wallet.address, { diskFull: true });
  await startSimplewallet(launch);
  await waitForWalletRpcReady(launch);
  const look = async () => {
    await getSyncMonitor()!.tick();
    const { isDiskFull, isRestartDue } = getSimplewalletState();
    return [status(), isDiskFull, isRestartDue].join();
  };
  while ((await look()) !== "running,true,false") await sleep(20);
  // Had it tried to save, it would have crashed.
  await storeWallet();
  for (let look = 0; look < 3; look++) await getSyncMonitor()!.tick();
  assert.equal(await look(), "running,true,false");
  network.misbehave(wallet.address);
  free();
  while ((await look()) !== "running,false,true") await sleep(20);
});

test("a program that crashes on a full disk isn't restarted, and the start says why", async (t) => {
  fillDisk(t);
  const { ready, events } = await startAndCrash(t);
  await assert.rejects(ready, {
    message: "The disk is full. Free some space, and then try again.",
  });
  assert.equal(countSpawned(events), 1);
});

test("without room for its copy, a wallet on another disk isn't opened, and the start says why", async (t) => {
  const { launch } = await prepareZanoWallet(t);
  const fail = (code: string) => () => {
    throw Object.assign(new Error(code), { code });
  };
  const mocks = [
    t.mock.method(fileSystem, "copyFileSync", fail("ENOSPC")),
    t.mock.method(fileSystem, "linkSync", fail("EXDEV")),
  ];
  syncBuiltinESMExports();
  t.after(() => {
    for (const { mock } of mocks) mock.restore();
    syncBuiltinESMExports();
  });
  await assert.rejects(startSimplewallet(launch), { message: /^The disk is full\. / });
});

test("a program that went deaf is restarted once", async (t) => {
  const { launch, wallet, network } = await prepareZanoWallet(t);
  const events = listenToPrograms(t);
  const endWait = controlWaits(t);
  network.misbehave(wallet.address, { silent: true });
  await startSimplewallet(launch);
  // The monitor asks more often, and waits a shorter time for each answer.
  const rounds = setInterval(() => {
    endWait(10_000);
    void getSyncMonitor()?.tick();
  }, 100);
  t.after(() => clearInterval(rounds));
  await assert.rejects(waitForWalletRpcReady(launch), {
    message: "The wallet stopped responding while starting. Please try again.",
  });
  assert.equal(countSpawned(events), 2);
});

test("a scan that still prints extends the start", async (t) => {
  const { launch } = await prepareZanoWallet(t);
  const script = "for i in 1 2 3 4 5 6; do echo at height $i; sleep 0.1; done; exit 3";
  writeFileSync(launch.simplewalletExePath, `#!/bin/sh\n${script}\n`);
  await startSimplewallet(launch);
  const ready = waitForWalletRpcReady({ ...launch, timeoutMs: 300 });
  // What it prints may be a node's words.
  await assert.rejects(ready, /ready \(exit 3\)\. Try again\.(?!.*at height)/);
  assert.equal(getSimplewalletState().syncHeight, 6);
  await startSimplewallet(launch);
  const late = waitForWalletRpcReady({ ...launch, timeoutMs: 0 });
  await assert.rejects(late, /^Error: Wallet RPC did not become ready at 127\.0\.0\.1:\d+\./);
});

test("a launch replaces the running program, unless a stop follows", async (t) => {
  const { launch } = await prepareZanoWallet(t);
  const events = listenToPrograms(t);
  await startSimplewallet(launch);
  await waitForWalletRpcReady(launch);
  await startSimplewallet(launch);
  await waitForWalletRpcReady(launch);
  assert.deepEqual(
    events.map((event) => event.type),
    ["spawned", "password-accepted", "spawned", "password-accepted"],
  );

  const launched = startSimplewallet(launch);
  await stopSimplewallet();
  await launched;
  assert.deepEqual(await waitForWalletRpcReady(launch), { ok: false, stopped: true });
  assert.deepEqual([events.length, status()], [4, "stopped"]);
});

test("a failed launch leaves nothing behind", async (t) => {
  const { launch } = await prepareZanoWallet(t);
  const refused: [Partial<LaunchArguments>, RegExp][] = [
    [{ simplewalletExePath: "/nowhere" }, /nowhere can't run\. An antivirus program may/],
    [{ walletFile: "" }, /^Error: Missing wallet file path$/],
    [{ walletFile: "/nowhere" }, /file was not found\. If it is on a USB stick/],
    [{ password: "" }, /^Error: Missing wallet password$/],
  ];
  for (const [change, message] of refused) {
    await assert.rejects(startSimplewallet({ ...launch, ...change }), message);
  }

  await assert.rejects(startSimplewallet({ ...launch, daemonAddress: "a\0b" }), /null bytes/);
  assert.equal(status(), "stopped");
  assert.match(getSimplewalletState().lastError!, /null bytes/);

  // The failure to run a program is reported a moment later.
  await startSimplewallet({ ...launch, simplewalletExePath: launch.walletFile });
  const blocked = /Allow the folder .+, then try again\.$/;
  await assert.rejects(waitForWalletRpcReady(launch), blocked);
  assert.equal(status(), "stopped");
  assert.match(getSimplewalletState().lastError!, blocked);
});
