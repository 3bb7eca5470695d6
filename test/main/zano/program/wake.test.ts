import { createStubProgram } from "./stub-program.js";
import assert from "node:assert/strict";
import { test } from "node:test";
import {
  getSimplewalletState,
  setSimplewalletState,
} from "../../../../app/main/zano/program/state.js";
import { handleSystemResume } from "../../../../app/main/zano/program/wake.js";

test("a program that died in its sleep is stopped", async (t) => {
  const { program } = await createStubProgram(t);
  setSimplewalletState({ status: "running", isScanning: true });
  program.child.kill();
  await new Promise((resolve) => program.child.once("exit", resolve));
  handleSystemResume(61_000);
  const { status, isScanning } = getSimplewalletState();
  assert.deepEqual([status, isScanning], ["stopped", false]);
});
