/*
 * Checks that the secret visible on the program's command line is useless once the wallet is
 * ready. A second test covers a program that sticks to its first secret, where the application has
 * to go on using that one.
 */
import assert from "node:assert/strict";
import { readFileSync } from "node:fs";
import { test } from "node:test";
import { WALLET_BUSY_ERROR } from "../../../../app/contract/error-marks.js";
import {
  getActiveJwtSecret,
  startSimplewallet,
  stopSimplewallet,
  waitForWalletRpcReady,
} from "../../../../app/main/zano/program/index.js";
import { callProgram } from "../../../../app/main/zano/program/rpc.js";
import { getProgram } from "../../../../app/main/zano/program/program.js";
import { prepareZanoWallet } from "../../../support/zano-wallet.js";

/**
 * The tests read `/proc`, which Linux provides.
 */
const isPossible = process.platform === "linux" && process.arch === "x64";

/**
 * Arguments in `cmdline` are separated by null bytes, so `\w+` ends with the secret.
 */
function shownSecret(): string {
  const commandLine = readFileSync(`/proc/${getProgram()!.child.pid}/cmdline`, "utf8");
  return /--jwt-secret=(\w+)/.exec(commandLine)![1]!;
}

test("the secret in the process list opens nothing", { skip: !isPossible }, async (t) => {
  const { launch, wallet } = await prepareZanoWallet(t);
  // The second start gets the secret that the first one ended with, as after a restart.
  for (let jwtSecret = launch.jwtSecret, starts = 0; starts < 2; starts++) {
    await startSimplewallet({ ...launch, jwtSecret });
    const ready = await waitForWalletRpcReady();
    assert.ok(ready.ok && ready.address === wallet.address);
    assert.equal(shownSecret(), jwtSecret);
    const program = getProgram()!;
    // The same program, called with the secret from the command line instead of the current one.
    // The call after it shows that the program itself still answers.
    const thief = { ...program, launch: { ...program.launch, jwtSecret } };
    await assert.rejects(callProgram(thief, { method: "getaddress" }), {
      message: WALLET_BUSY_ERROR,
    });
    await callProgram(program, { method: "getaddress" });
    // Has to be read before the stop, which sets the active secret to null.
    jwtSecret = getActiveJwtSecret()!;
    await stopSimplewallet();
  }
});

test(
  "a program that keeps its secret is called with that one",
  { skip: !isPossible },
  async (t) => {
    const { launch, wallet } = await prepareZanoWallet(t);
    // Set before the start and deleted afterwards, so programs of later tests don't inherit it.
    process.env.ZANO_STAND_IN_KEEPS_SECRET = "yes";
    t.after(() => delete process.env.ZANO_STAND_IN_KEEPS_SECRET);
    await startSimplewallet(launch);
    const ready = await waitForWalletRpcReady();
    assert.ok(ready.ok && ready.address === wallet.address);
    assert.equal(getActiveJwtSecret(), shownSecret());
  },
);
