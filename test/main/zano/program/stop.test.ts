import { prepareZanoWallet } from "../../../support/zano-wallet.js";
import assert from "node:assert/strict";
import { spawn } from "node:child_process";
import { once } from "node:events";
import { readFileSync } from "node:fs";
import { type TestContext, test } from "node:test";
import { setTimeout as sleep } from "node:timers/promises";
import {
  getSimplewalletState,
  isManagedProcessRunning,
  setSimplewalletState,
  startSimplewallet,
  stopSimplewallet,
  waitForWalletRpcReady,
  walletRpcCall,
} from "../../../../app/main/zano/program/index.js";

async function openWallet(t: TestContext) {
  const prepared = await prepareZanoWallet(t);
  await startSimplewallet(prepared.launch);
  await waitForWalletRpcReady(prepared.launch);
  return prepared;
}

test("a program that scans gets more time to save before it is killed", async (t) => {
  for (const [isScanning, graceMs] of [
    [false, 6_000],
    [true, 30_000],
  ] as const) {
    const { wallet, network } = await openWallet(t);
    network.misbehave(wallet.address, { ignoreTerminate: true });
    setSimplewalletState({ isScanning });
    t.mock.timers.enable({ apis: ["setTimeout"] });
    const stopping = stopSimplewallet();
    assert.equal(getSimplewalletState().isScanning, false);
    t.mock.timers.tick(graceMs - 100);
    await new Promise(setImmediate);
    assert.equal(isManagedProcessRunning(), true);
    t.mock.timers.tick(100);
    assert.equal((await stopping).exited, true);
    assert.equal(getSimplewalletState().lastExitCode, null);
    t.mock.timers.reset();
  }
});

test("a stop ends the calls under way", async (t) => {
  const { wallet, network } = await openWallet(t);
  network.misbehave(wallet.address, { answerAfterMs: 60_000 });
  const call = walletRpcCall({ method: "getbalance" });
  const stopping = stopSimplewallet();
  await assert.rejects(call, { name: "AbortError", message: "simplewallet shutting down" });
  await stopping;
});

test("without a save the answer comes right after the signal", async (t) => {
  await openWallet(t);
  assert.deepEqual(await stopSimplewallet({ save: false }), { exited: false, ms: 0 });
  assert.equal(getSimplewalletState().status, "stopping");
  assert.equal((await stopSimplewallet()).exited, true);
});

test("where there is no terminate signal the program is asked to save first", async (t) => {
  const { log } = await openWallet(t);
  const platform = Object.getOwnPropertyDescriptor(process, "platform")!;
  Object.defineProperty(process, "platform", { ...platform, value: "win32" });
  t.after(() => Object.defineProperty(process, "platform", platform));
  assert.equal((await stopSimplewallet()).exited, true);
  assert.match(readFileSync(log, "utf8"), /_rpc\[store\] processed[^]*net_service loop stopped/);
});

test("the program doesn't outlive the application", async (t) => {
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
  const application = spawn(process.execPath, args, { stdio: ["ignore", "pipe", "inherit"] });
  await once(application.stdout, "data");
  application.kill("SIGTERM");
  assert.deepEqual(await once(application, "exit"), [0, null]);
  while (!readFileSync(log, "utf8").includes("Stored ok")) await sleep(10);
});
