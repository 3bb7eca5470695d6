import { controlWaits } from "../../../support/long-waits.js";
import { pretendMacProcessorTime } from "../../../support/mac-processor-time.js";
import { prepareZanoWallet } from "../../../support/zano-wallet.js";
import { until } from "../../../support/until.js";
import { installWindowsPrograms } from "../../../support/windows-programs.js";
import assert from "node:assert/strict";
import { spawn } from "node:child_process";
import { once } from "node:events";
import { readFileSync } from "node:fs";
import { type TestContext, test } from "node:test";
import { setTimeout as sleep } from "node:timers/promises";
import {
  getLiveProgram,
  getSimplewalletState,
  isManagedProcessRunning,
  setSimplewalletState,
  startSimplewallet,
  stopSimplewallet,
  waitForLeftPrograms,
  waitForWalletRpcReady,
  walletRpcCall,
} from "../../../../app/main/zano/program/index.js";

async function openWallet(t: TestContext) {
  const prepared = await prepareZanoWallet(t);
  await startSimplewallet(prepared.launch);
  await waitForWalletRpcReady(prepared.launch);
  return prepared;
}

/** Makes Windows report a processor time for every program, which a shell command prints. */
function showCpuTime(t: TestContext, command: string): void {
  installWindowsPrograms(t, { "powershell.exe": command });
}

test("a program that is scanning or works gets more time to save, if its node answers", async (t) => {
  const cases = [
    { isScanning: false, works: false, trouble: undefined, hasTime: false },
    { isScanning: true, works: false, trouble: undefined, hasTime: true },
    { isScanning: false, works: true, trouble: undefined, hasTime: true },
    { isScanning: true, works: true, trouble: "down", hasTime: false },
  ] as const;
  const endWait = controlWaits(t);
  for (const { isScanning, works, trouble, hasTime } of cases) {
    await t.test(JSON.stringify({ isScanning, works, trouble }), async (t) => {
      const { wallet, network } = await openWallet(t);
      network.misbehave(wallet.address, { ignoreTerminate: true });
      network.troubleNode(trouble);
      pretendMacProcessorTime(t, works ? "date +0:%s.%N" : "echo 0:01.00");
      setSimplewalletState({ isScanning, isSyncing: false });
      const stopping = stopSimplewallet();
      assert.equal(getSimplewalletState().isScanning, false);
      // The processor time is read now and after the wait.
      await sleep(1_000);
      assert.equal(endWait(6_000), true);
      if (hasTime) await until("the program gets more time", () => endWait(34_000));
      const { exited, ms } = await stopping;
      assert.ok(exited && ms < 10_000);
      assert.equal(getSimplewalletState().lastExitCode, null);
    });
  }
});

test("a silent node doesn't delay the end of its program by more than six seconds", async (t) => {
  const { network } = await openWallet(t);
  network.troubleNode("silent");
  const isAnswering = () =>
    walletRpcCall({ method: "getaddress", timeoutMs: 500 }).then(
      () => true,
      () => false,
    );
  while (await isAnswering()) await sleep(10);
  setSimplewalletState({ isScanning: true });
  const { exited, ms } = await stopSimplewallet();
  assert.ok(exited && ms < 8_000, `after ${ms} ms`);
});

test("a stop ends the calls in progress", async (t) => {
  const { wallet, network } = await openWallet(t);
  network.misbehave(wallet.address, { answerAfterMs: 60_000 });
  const call = walletRpcCall({ method: "getbalance" });
  const stopping = stopSimplewallet();
  await assert.rejects(call, { name: "AbortError", message: "simplewallet shutting down" });
  await stopping;
});

test("without a save, the stop returns right after the signal", async (t) => {
  await openWallet(t);
  assert.deepEqual(await stopSimplewallet({ save: false }), { exited: false, ms: 0 });
  assert.equal(getSimplewalletState().status, "stopping");
  assert.equal((await stopSimplewallet()).exited, true);
});

function pretendWindows(t: TestContext): void {
  const platform = Object.getOwnPropertyDescriptor(process, "platform")!;
  Object.defineProperty(process, "platform", { ...platform, value: "win32" });
  t.after(() => Object.defineProperty(process, "platform", platform));
}

test("without a terminate signal, the program is asked to save first", async (t) => {
  const { log } = await openWallet(t);
  pretendWindows(t);
  let logged = "";
  getLiveProgram()!.child.once("exit", () => (logged = readFileSync(log, "utf8")));
  assert.equal((await stopSimplewallet()).exited, true);
  assert.match(logged, /_rpc\[store\] processed[^]*net_service loop stopped/);
});

/** Opens a program that reads the chain for three more seconds, and that any signal kills. */
async function openBusyWallet(t: TestContext) {
  const { wallet, network, log } = await openWallet(t);
  // The first scan is saved on its own.
  await until("the scan is saved", () => getSimplewalletState().isRestartDue === true);
  network.misbehave(wallet.address, { scanMs: 3_000, diesOfTerminate: true });
  const readLog = () => readFileSync(log, "utf8");
  const before = readLog().length;
  while (!readLog().slice(before).includes("refreshing...")) await sleep(10);
  await sleep(200);
  setSimplewalletState({ isScanning: false, isSyncing: false, daemonLinkDown: false });
  pretendWindows(t);
  return { hasSaved: () => readLog().slice(before).includes("Wallet was successfully stored") };
}

test("on Windows a quit waits for the save while the program is working, but a stop doesn't", async (t) => {
  const cases = [
    { isQuit: false, cpuTicks: "date +%s0000000", isSaved: false },
    { isQuit: true, cpuTicks: "echo 0", isSaved: false },
    { isQuit: true, cpuTicks: "date +%s0000000", isSaved: true },
  ];
  for (const { isQuit, cpuTicks, isSaved } of cases) {
    await t.test(JSON.stringify({ isQuit, cpuTicks }), async (t) => {
      const { hasSaved } = await openBusyWallet(t);
      showCpuTime(t, cpuTicks);
      const endWait = controlWaits(t);
      const stopping = stopSimplewallet({ isQuit });
      await sleep(300);
      assert.equal(endWait(6_000), true);
      assert.equal((await stopping).exited, true);
      assert.equal(hasSaved(), isSaved);
    });
  }
});

test("on Windows a scan whose wallet was closed is saved before the application ends", async (t) => {
  const { hasSaved } = await openBusyWallet(t);
  showCpuTime(t, "date +%s0000000");
  await stopSimplewallet({ keepsScan: true });
  assert.equal(isManagedProcessRunning(), false);
  await waitForLeftPrograms();
  assert.equal(hasSaved(), true);
});

for (const [powerShell, cpuTicks] of [
  ["works", "date +%s0000000"],
  ["is blocked", "exit 1"],
] as const) {
  test(`on Windows a scan that outlasts the call's token is saved, too, where PowerShell ${powerShell}`, async (t) => {
    const { hasSaved } = await openBusyWallet(t);
    showCpuTime(t, cpuTicks);
    t.mock.timers.enable({ apis: ["Date"], now: Date.now() - 61_000 });
    const stopping = stopSimplewallet({ isQuit: true });
    await sleep(300);
    t.mock.timers.reset();
    const now = performance.now.bind(performance);
    t.mock.method(performance, "now", () => now() + 61_000);
    assert.equal((await stopping).exited, true);
    assert.equal(hasSaved(), true);
  });
}

/** Closing a terminal also sends SIGHUP to the wallet program. */
const tellsAll = (signal: NodeJS.Signals) => signal === "SIGHUP" && process.platform !== "win32";

for (const signal of ["SIGTERM", "SIGKILL", "SIGHUP"] as const) {
  test(`the program saves and ends when the application gets a ${signal}`, async (t) => {
    const { launch, log } = await prepareZanoWallet(t);
    const script = `
    const backend = await import("./app/main/zano/program/index.ts");
    const launch = ${JSON.stringify(launch)};
    await backend.startSimplewallet(launch);
    await backend.waitForWalletRpcReady(launch);
    console.log("ready");
    setInterval(() => {}, 1000);
  `;
    const args = ["--import", "tsx", "--input-type=module", "--eval", script];
    const application = spawn(process.execPath, args, {
      stdio: ["ignore", "pipe", "inherit"],
      detached: tellsAll(signal),
    });
    await once(application.stdout, "data");
    if (tellsAll(signal)) process.kill(-application.pid!, signal);
    else application.kill(signal);
    await once(application, "exit");
    for (let tries = 0; !readFileSync(log, "utf8").includes("Stored ok"); tries++) {
      assert.ok(tries < 1000, "never saved");
      await sleep(10);
    }
  });
}
