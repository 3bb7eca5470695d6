import { createStubProgram } from "./stub-program.js";
import assert from "node:assert/strict";
import { type TestContext, test } from "node:test";
import { setTimeout as sleep } from "node:timers/promises";
import {
  getSimplewalletState,
  setSimplewalletState,
} from "../../../../app/main/zano/program/state.js";
import { cancelResumeProbe, handleSystemResume } from "../../../../app/main/zano/program/wake.js";

interface Night {
  napMs?: number;
  /** The node's height. The wallet is at 1000. */
  node?: number;
  samples?: number;
}

/** Wakes a running wallet, lets the time of two samples pass and returns whether the link is stale. */
async function sleepAndWake(t: TestContext, night: Night): Promise<boolean | undefined> {
  const { napMs = 61_000, node = 1003, samples = 2 } = night;
  const stub = await createStubProgram(t);
  setSimplewalletState({ status: "running" });
  stub.node = node;
  t.mock.timers.enable({ apis: ["setTimeout"] });
  handleSystemResume(napMs);
  for (const [taken, delayMs] of [12_000, 15_000].entries()) {
    if (taken && taken === samples) cancelResumeProbe();
    t.mock.timers.tick(delayMs);
    while (taken < samples && stub.nodeCalls === taken) await sleep(5);
    await sleep(20);
  }
  t.mock.timers.reset();
  assert.equal(stub.nodeCalls, samples);
  return getSimplewalletState().resumeStale;
}

test("after a long sleep two samples find a dead link", async (t) => {
  assert.equal(await sleepAndWake(t, {}), true);
  assert.equal(getSimplewalletState().daemonLinkDown, true);
  assert.equal(await sleepAndWake(t, { node: 1002 }), false);
  assert.equal(await sleepAndWake(t, { samples: 1 }), false);
  assert.equal(await sleepAndWake(t, { napMs: 59_000, samples: 0 }), false);
});

test("a program that died in its sleep is stopped", async (t) => {
  const { program } = await createStubProgram(t);
  setSimplewalletState({ status: "running", isScanning: true });
  program.child.kill();
  await new Promise((resolve) => program.child.once("exit", resolve));
  handleSystemResume(61_000);
  const { status, isScanning } = getSimplewalletState();
  assert.deepEqual([status, isScanning], ["stopped", false]);
});
