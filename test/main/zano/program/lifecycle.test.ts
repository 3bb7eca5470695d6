/*
 * Runs the wallet program through its whole life: start, readiness, calls, saving, stop, crash and
 * restart. Wallets and their network come from `prepareZanoWallet`; a test then slows the program,
 * fills the disk or kills the process, and reads the outcome from `getSimplewalletState`, from the
 * collected events and from the bytes of the wallet file. The functions under test take no handle:
 * they share one current program and one event listener, so tests depend on running one after
 * another. A start resolves before the program can answer, which is why `waitForWalletRpcReady`
 * comes before the first RPC call.
 */
import { fillDisk } from "../../../support/full-disk.js";
import { until } from "../../../support/until.js";
import { prepareZanoWallet } from "../../../support/zano-wallet.js";
import assert from "node:assert/strict";
import fileSystem, { readFileSync } from "node:fs";
import { createServer } from "node:http";
import { syncBuiltinESMExports } from "node:module";
import { type TestContext, test } from "node:test";
import { setTimeout as sleep } from "node:timers/promises";
import {
  clearStartArgs,
  getActiveJwtSecret,
  getProcessInstance,
  getSimplewalletState,
  type LaunchArguments,
  onProcessEvent,
  runningWalletRpcUrl,
  startSimplewallet,
  stopSimplewallet,
  storeWallet,
  waitForWalletRpcReady,
  walletRpcCall,
} from "../../../../app/main/zano/program/index.js";
import { isAlive } from "../../../../app/main/wallet-program/child-process.js";
import { getLiveProgram, type ProcessEvent } from "../../../../app/main/zano/program/program.js";
import { getSyncMonitor } from "../../../../app/main/zano/program/sync-monitor.js";

type Prepared = Awaited<ReturnType<typeof prepareZanoWallet>>;

const status = () => getSimplewalletState().status;

/**
 * Returns the array at once and fills it as programs report. The listener is a single slot, so it
 * is set back to null when the test ends; otherwise events of later tests would land in this
 * array.
 */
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
  // The amount is 20,000,000,000,000,001. A double would round it to 20,000,000,000,000,000, so
  // the final 1 reveals whether the balance passed through a number on its way.
  network.fund(wallet.address, 20_000n * 10n ** 12n + 1n);
  network.mine();
  // The counter outlives a single test, so the expected value is worked out from the current one
  // just before the start.
  const instance = getProcessInstance() + 1;
  const { walletFile, password } = launch;

  await startSimplewallet(launch);
  assert.deepEqual(events, [{ type: "spawned", instance, walletFile, password }]);
  assert.equal(status(), "starting");
  const ready = await waitForWalletRpcReady();
  assert.deepEqual(ready, { ok: true, address: wallet.address });
  assert.deepEqual(events[1], { type: "password-accepted", instance });
  assert.equal(getSimplewalletState().passwordVerified, true);
  clearStartArgs();
  // Asks for a check now and doesn't await it; the next line watches for its effect.
  void getSyncMonitor()!.tick();
  await until("the wallet runs", () => status() === "running");

  const balance = async () => {
    const { result } = await walletRpcCall({ method: "getbalance" });
    return (result as { balance: unknown }).balance;
  };
  // A balance of 0 or a missing one keeps the loop going until the payment has been read.
  while (!(await balance())) await sleep(20);
  // More than a number can hold exactly.
  assert.equal(await balance(), "20000000000000001");
  const before = readFileSync(walletFile);
  await storeWallet();
  assert.ok(!before.equals(readFileSync(walletFile)));

  // Both calls are made before either can finish. The next line runs without an await in between,
  // so the status and the secret must change synchronously. The strict comparison after it demands
  // the very same result object from both calls.
  const stops = [stopSimplewallet(), stopSimplewallet()];
  assert.deepEqual([status(), getActiveJwtSecret()], ["stopping", null]);
  assert.equal(await stops[0], await stops[1]);
  assert.equal((await stops[0]!).exited, true);
  assert.deepEqual([status(), getSimplewalletState().lastExitCode], ["stopped", 0]);
  await assert.rejects(balance, {
    message: "No Zano wallet backend is running.",
    code: "ECONNREFUSED",
  });
  // Stopping adds no event and keeps the instance number, while the URL is gone.
  assert.deepEqual(
    [events.length, getProcessInstance(), runningWalletRpcUrl()],
    [2, instance, null],
  );
  // With nothing running, a stop counts as done and takes 0 ms.
  assert.deepEqual(await stopSimplewallet(), { exited: true, ms: 0 });
});

test("a wallet answers, pays and saves in the middle of its scan, and goes on from there when it's opened again", async (t) => {
  const { launch, wallet, network } = await prepareZanoWallet(t);
  const friend = network.createWallet(`${wallet.file}-2`, "other one");
  network.fund(wallet.address, 20n * 10n ** 12n);
  network.mine(100_000);
  // Stretches the scan of 100,000 blocks over a minute, so that the calls, the payment, the save
  // and the stop below all fall inside it.
  network.misbehave(wallet.address, { scanMs: 60_000 });
  const read = () => getSimplewalletState().walletHeight ?? 0;
  const balance = async () =>
    ((await walletRpcCall({ method: "getbalance" })).result as { balance?: number }).balance;

  await startSimplewallet(launch);
  assert.ok((await waitForWalletRpcReady()).ok);
  // Readiness doesn't wait for the scan: the wallet counts as running while its height is still 0.
  assert.deepEqual([status(), read()], ["running", 0]);
  await until("the scan is shown", () => read() > 2_000);
  assert.equal(await balance(), 20e12);
  const { isScanning, scanIsFullScan, scanPct, daemonHeight } = getSimplewalletState();
  assert.deepEqual([isScanning, scanIsFullScan, daemonHeight], [true, true, network.height()]);
  assert.ok(scanPct! > 0 && scanPct! < 99);

  const destinations = [{ address: friend.address, amount: 7e12 }];
  const params = { destinations, fee: 1e10, mixin: 15 };
  await walletRpcCall({ method: "transfer", params });
  assert.equal(network.paymentsTo(friend.address).length, 1);
  // Taken after the payment and before the save, so a difference in the bytes comes from saving in
  // mid-scan.
  const saved = readFileSync(launch.walletFile);
  await storeWallet();
  assert.ok(!saved.equals(readFileSync(launch.walletFile)));

  const before = read();
  // A stop that waited for the end of the scan would need most of the minute; the limit is ten
  // seconds.
  const { exited, ms } = await stopSimplewallet();
  assert.ok(exited && ms < 10_000, `after ${ms} ms`);
  await startSimplewallet(launch);
  assert.ok((await waitForWalletRpcReady()).ok);
  // The lower bound shows that the saved progress was kept, the upper one that the scan is still
  // far from its end.
  assert.ok(read() >= before && read() < network.height() / 2);
  // 20e12 received, less 7e12 paid and a fee of 1e10, leaves 12.99e12.
  assert.equal(await balance(), 12.99e12);
});

/**
 * Brings a freshly started program to the stage in which it is to be killed. `opening` does
 * nothing, so there the kill follows the start directly.
 */
const STEPS: Record<string, (wallet: Prepared) => Promise<unknown>> = {
  opening: async () => {},
  scanning: async ({ network, wallet }) => {
    network.misbehave(wallet.address, { scanMs: 60_000 });
    await waitForWalletRpcReady();
    await until("the scan is under way", () => getSimplewalletState().walletHeight! > 2_000);
  },
  saving: async ({ network, wallet }) => {
    await waitForWalletRpcReady();
    // The save is stretched to two seconds and the kill comes after one, in the middle of writing.
    // Awaiting `storeWallet` would let the save finish first.
    network.misbehave(wallet.address, { saveMs: 2_000 });
    void storeWallet();
    await sleep(1_000);
  },
  closing: async ({ network, wallet }) => {
    await waitForWalletRpcReady();
    network.misbehave(wallet.address, { saveMs: 2_000 });
    void stopSimplewallet();
    await sleep(1_000);
  },
};

for (const [step, begin] of Object.entries(STEPS)) {
  test(`a program that is killed while it is ${step} takes nothing from its wallet`, async (t) => {
    const prepared = await prepareZanoWallet(t);
    const { launch, wallet, network } = prepared;
    const read = async (method: string) => (await walletRpcCall({ method })).result;
    // Heights count from 0, so a wallet that has read everything stands one below the network's
    // height.
    const isRead = () => getSimplewalletState().walletHeight === network.height() - 1;
    network.fund(wallet.address, 20n * 10n ** 12n);
    network.mine(20);
    await startSimplewallet(launch);
    await waitForWalletRpcReady();
    await until("the wallet is read", isRead);
    const before = await read("getbalance");
    await stopSimplewallet();

    // Gives the second start plenty of blocks to read, so the kill can hit a program at work on a
    // wallet that already has a saved balance.
    network.mine(100_000);
    await startSimplewallet(launch);
    await begin(prepared);
    // Fetched after the step, so that this is the child of the second start.
    const { child } = getLiveProgram()!;
    // SIGKILL can't be caught, so the program gets no chance to save or tidy up.
    child.kill("SIGKILL");
    // `kill` merely sends the signal. Starting again before the process is gone would mean two
    // programs on one wallet file.
    await until("the program is dead", () => !isAlive(child));
    network.misbehave(wallet.address);
    await startSimplewallet(launch);
    assert.ok((await waitForWalletRpcReady()).ok);
    assert.ok(getSimplewalletState().walletHeight! >= 1_000);
    assert.deepEqual(await read("getbalance"), before);
  });
}

test("recognises a wrong password, whatever it is", async (t) => {
  const { launch } = await prepareZanoWallet(t);
  // Both passwords also occur in the error itself, in "invalid password" and in "exit 1". Hiding
  // them there as secrets would destroy the words by which the failure is recognised.
  for (const password of ["password", "1"]) {
    await startSimplewallet({ ...launch, password });
    await assert.rejects(
      waitForWalletRpcReady(),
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
  // Must stay 0: the answer below would pass for a wallet's, so the stranger has to be noticed
  // before a request reaches it. The single spawn shows that no second attempt is made.
  let calls = 0;
  const stranger = createServer((_, response) => {
    calls += 1;
    response.end('{"result":{"address":"ZxStranger","current_height":1}}');
  }).listen(launch.rpcBindPort, "127.0.0.1");
  // `close` alone would wait for connections that are still open.
  t.after(() => stranger.close().closeAllConnections());
  await assert.rejects(waitForWalletRpcReady(), {
    message: "Another program took the port that was meant for Zano's wallet program. Try again.",
  });
  assert.deepEqual([calls, countSpawned(events)], [0, 1]);
});

test("on a full disk, a first scan is saved only when there is room again", async (t) => {
  const { launch, wallet, network } = await prepareZanoWallet(t);
  const free = fillDisk(t);
  network.misbehave(wallet.address, { diskFull: true });
  await startSimplewallet(launch);
  await waitForWalletRpcReady();
  // Forces a check before reading, so the result, such as "running,true", reflects the disk as it
  // is now.
  const look = async () => {
    await getSyncMonitor()!.tick();
    return [status(), getSimplewalletState().isDiskFull].join();
  };
  while ((await look()) !== "running,true") await sleep(20);
  const saved = readFileSync(launch.walletFile);
  // Had it tried to save, it would have crashed.
  await storeWallet();
  assert.equal(await look(), "running,true");
  network.misbehave(wallet.address);
  free();
  while ((await look()) !== "running,false") await sleep(20);
  // Nothing here calls `storeWallet` again: once there is room, the save has to come by itself.
  await until("the scan is saved", () => !saved.equals(readFileSync(launch.walletFile)));
});

test("a program that crashes on a full disk leaves the reason", async (t) => {
  const { launch, wallet, network } = await prepareZanoWallet(t);
  fillDisk(t);
  network.misbehave(wallet.address, { crashInScan: true });
  await startSimplewallet(launch);
  await waitForWalletRpcReady();
  await until("the program crashes", () => status() === "stopped");
  // The crash must be explained by its cause, and the flag must outlast the program.
  const { isDiskFull, lastError } = getSimplewalletState();
  const reason = "The disk is full. Free some space, and then try again.";
  assert.deepEqual([isDiskFull, lastError], [true, reason]);
});

test("without room for its copy, a wallet on another disk isn't opened, and the start says why", async (t) => {
  const { launch } = await prepareZanoWallet(t);
  const fail = (code: string) => () => {
    throw Object.assign(new Error(code), { code });
  };
  // EXDEV is what a hard link across file systems gives, and ENOSPC what a copy without room
  // gives. With both failing, neither way to a second file is left.
  const mocks = [
    t.mock.method(fileSystem, "copyFileSync", fail("ENOSPC")),
    t.mock.method(fileSystem, "linkSync", fail("EXDEV")),
  ];
  // Named imports from `node:fs` don't notice a changed default export until this call. It is
  // needed again after the restore, or later tests would still get the failing functions.
  syncBuiltinESMExports();
  t.after(() => {
    for (const { mock } of mocks) mock.restore();
    syncBuiltinESMExports();
  });
  await assert.rejects(startSimplewallet(launch), { message: /^The disk is full\. / });
});

test("a launch replaces the running program, unless a stop follows", async (t) => {
  const { launch } = await prepareZanoWallet(t);
  const events = listenToPrograms(t);
  await startSimplewallet(launch);
  await waitForWalletRpcReady();
  await startSimplewallet(launch);
  await waitForWalletRpcReady();
  assert.deepEqual(
    events.map((event) => event.type),
    ["spawned", "password-accepted", "spawned", "password-accepted"],
  );

  // Not awaited, so the stop arrives while the launch is under way. The launch still resolves, the
  // wait reports `stopped` instead of throwing, and the count stays at 4 because no third program
  // was spawned.
  const launched = startSimplewallet(launch);
  await stopSimplewallet();
  await launched;
  assert.deepEqual(await waitForWalletRpcReady(), { ok: false, stopped: true });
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

  // This value passes the checks on paths and password and fails when the process is created,
  // since Node refuses arguments with null bytes. The status must not remain "starting".
  await assert.rejects(startSimplewallet({ ...launch, rpcBindIp: "a\0b" }), /null bytes/);
  assert.equal(status(), "stopped");
  assert.match(getSimplewalletState().lastError!, /null bytes/);

  // The failure to run a program is reported a moment later.
  await startSimplewallet({ ...launch, simplewalletExePath: launch.walletFile });
  // The wallet file exists but can't be executed, so the start resolves and the error surfaces in
  // the wait.
  const blocked = /Allow the folder .+, then try again\.$/;
  await assert.rejects(waitForWalletRpcReady(), blocked);
  assert.equal(status(), "stopped");
  assert.match(getSimplewalletState().lastError!, blocked);
});
