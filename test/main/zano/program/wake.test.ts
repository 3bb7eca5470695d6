import { createStubProgram } from "./stub-program.js";
import { controlWaits } from "../../../support/long-waits.js";
import { until } from "../../../support/until.js";
import assert from "node:assert/strict";
import { test } from "node:test";
import { setTimeout as sleep } from "node:timers/promises";
import {
  getSimplewalletState,
  setSimplewalletState,
} from "../../../../app/main/zano/program/state.js";
import { cancelResumeProbe, handleSystemResume } from "../../../../app/main/zano/program/wake.js";

test("after a long sleep two samples find a dead link", async (t) => {
  const endWait = controlWaits(t);
  // The wallet is at 1000.
  const cases = [
    { node: 1003, samples: 2, isStale: true },
    { node: 1002, samples: 2, isStale: false },
    { node: 1003, samples: 1, isStale: false },
  ];
  for (const { node, samples, isStale } of cases) {
    const stub = await createStubProgram(t);
    setSimplewalletState({ status: "running" });
    stub.node = node;
    handleSystemResume(59_000);
    assert.equal(endWait(12_000), false);
    handleSystemResume(61_000);
    assert.equal(endWait(12_000), true);
    await until("the second sample is due", () => {
      const isDue = endWait(15_000);
      if (isDue && samples === 1) cancelResumeProbe();
      return isDue;
    });
    const isOver = () =>
      stub.nodeCalls === samples && getSimplewalletState().resumeStale === isStale;
    await until("the samples are judged", isOver);
    await sleep(20);
    assert.equal(isOver(), true);
    assert.equal(getSimplewalletState().daemonLinkDown, isStale);
  }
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
