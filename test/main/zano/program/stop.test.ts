import { controlWaits } from "../../../support/long-waits.js";
import { pretendMacProcessorTime } from "../../../support/mac-processor-time.js";
import { prepareZanoWallet } from "../../../support/zano-wallet.js";
import { until } from "../../../support/until.js";
import assert from "node:assert/strict";
import { spawn } from "node:child_process";
import { once } from "node:events";
import { readFileSync } from "node:fs";
import { type TestContext, test } from "node:test";
import { setTimeout as sleep } from "node:timers/promises";
import {
  getLiveProgram,
  getSimplewalletState,
  startSimplewallet,
  stopSimplewallet,
  waitForWalletRpcReady,
  walletRpcCall,
} from "../../../../app/main/zano/program/index.js";

async function openWallet(t: TestContext) {
  const prepared = await prepareZanoWallet(t);
  await startSimplewallet(prepared.launch);
  await waitForWalletRpcReady();
  return prepared;
}

test("a program that doesn't end is killed, but not as long as it works", async (t) => {
  for (const works of [false, true]) {
    const { wallet, network } = await openWallet(t);
    network.misbehave(wallet.address, { ignoreTerminate: true });
    pretendMacProcessorTime(t, works ? "date +0:%s.%N" : "echo 0:01.00");
    const endWait = controlWaits(t);
    const stopping = stopSimplewallet();
    let waits = 0;
    // The processor time is read now and after each wait.
    const timer = setInterval(() => (waits += Number(endWait(10_000))), 1_000);
    assert.equal((await stopping).exited, true);
    clearInterval(timer);
    assert.equal(waits > 1, works);
    assert.equal(getSimplewalletState().lastExitCode, null);
  }
});

test("a silent node doesn't delay the end of its program", async (t) => {
  const { network } = await openWallet(t);
  network.troubleNode("silent");
  await sleep(2_000);
  const { exited, ms } = await stopSimplewallet();
  assert.ok(exited && ms < 6_000, `after ${ms} ms`);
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

function pretendWindows(t: TestContext): () => void {
  const platform = Object.getOwnPropertyDescriptor(process, "platform")!;
  Object.defineProperty(process, "platform", { ...platform, value: "win32" });
  const restore = () => void Object.defineProperty(process, "platform", platform);
  t.after(restore);
  return restore;
}

test("without a terminate signal, the program is asked to save first", async (t) => {
  const { log } = await openWallet(t);
  pretendWindows(t);
  let logged = "";
  getLiveProgram()!.child.once("exit", () => (logged = readFileSync(log, "utf8")));
  assert.equal((await stopSimplewallet()).exited, true);
  assert.match(logged, /_rpc\[store\] processed[^]*net_service loop stopped/);
});

test("on Windows a scan is saved before its program is killed", async (t) => {
  const { launch, wallet, network } = await prepareZanoWallet(t);
  network.mine(100_000);
  network.misbehave(wallet.address, { scanMs: 60_000, diesOfTerminate: true });
  await startSimplewallet(launch);
  await waitForWalletRpcReady();
  const read = () => getSimplewalletState().walletHeight ?? 0;
  await until("the scan is under way", () => read() > 2_000);
  const before = read();
  const restore = pretendWindows(t);
  assert.equal((await stopSimplewallet()).exited, true);
  restore();
  await startSimplewallet(launch);
  await waitForWalletRpcReady();
  assert.ok(read() >= before);
});

/** Closing a terminal also sends SIGHUP to the wallet program. */
const tellsAll = (signal: NodeJS.Signals) => signal === "SIGHUP" && process.platform !== "win32";

for (const signal of ["SIGTERM", "SIGKILL", "SIGHUP"] as const) {
  test(`the program saves and ends when the application gets a ${signal}`, async (t) => {
    const { launch, log } = await prepareZanoWallet(t);
    const script = `
    const backend = await import("./app/main/zano/program/index.ts");
    const launch = ${JSON.stringify(launch)};
    await backend.startSimplewallet(launch);
    await backend.waitForWalletRpcReady();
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
