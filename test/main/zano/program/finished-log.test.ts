/*
 * Follows one payment through the log that wallet programs of the same executable share, using
 * real programs on a test network. The log must survive a crash and another program that still
 * runs, and must be emptied when the last one ends normally. The steps build on each other: each
 * starts from the log that the one before has left.
 */
import { prepareZanoWallet } from "../../../support/zano-wallet.js";
import { until } from "../../../support/until.js";
import assert from "node:assert/strict";
import { spawn } from "node:child_process";
import { once } from "node:events";
import { existsSync, readFileSync, writeFileSync } from "node:fs";
import { test } from "node:test";
import {
  emptyLeftLog,
  startSimplewallet,
  stopSimplewallet,
  waitForWalletRpcReady,
  walletRpcCall,
} from "../../../../app/main/zano/program/index.js";
import { getLiveProgram } from "../../../../app/main/zano/program/program.js";
import { freePort } from "../../../support/free-port.js";

test("the log keeps a payment only until the last wallet program has ended normally", async (t) => {
  const { launch, wallet, network, log } = await prepareZanoWallet(t);
  // The file may not exist before a program has written to it, and that counts as empty.
  const readLog = () => (existsSync(log) ? readFileSync(log, "utf8") : "");
  const other = network.createWallet(`${wallet.file}-2`, "other one");
  network.fund(wallet.address, 5n * 10n ** 12n);
  network.mine(20);

  await startSimplewallet({ ...launch });
  await waitForWalletRpcReady();
  await until("the wallet has its money", () => readLog().includes("Received native coins"));
  const destinations = [{ address: other.address, amount: 1e12 }];
  const params = { destinations, fee: 1e10, mixin: 15, comment: "for the surgery" };
  assert.ok((await walletRpcCall({ method: "transfer", params })).result);
  network.mine();
  await until("the payment is logged", () => readLog().includes("for the surgery"));
  assert.ok(readLog().includes(other.address));

  // What a crash leaves may be needed.
  const crashed = getLiveProgram()!.child;
  crashed.kill("SIGKILL");
  // Waits for the end of the process, so that nothing can be written between the checks.
  await once(crashed, "exit");
  await stopSimplewallet();
  assert.ok(readLog().includes("for the surgery"));
  await emptyLeftLog(launch.simplewalletExePath);
  assert.ok(readLog().includes("for the surgery"));

  // A program of another application, or one that an earlier run of this one has left.
  const port = await freePort();
  const args = [
    `--wallet-file=${other.file}`,
    `--rpc-bind-port=${port}`,
    `--daemon-address=${launch.daemonAddress}`,
    "--jwt-secret=ab",
  ];
  const foreign = spawn(launch.simplewalletExePath, args, { stdio: ["pipe", "ignore", "ignore"] });
  t.after(() => foreign.kill("SIGKILL"));
  foreign.stdin.end(`${other.password}\n`);
  // The other program's line turns up in the same file, which proves that both write to it.
  await until("the other program runs", () => readLog().includes(`Binding on 127.0.0.1:${port}`));
  await startSimplewallet({ ...launch });
  await waitForWalletRpcReady();
  await stopSimplewallet();
  // This application's program ended normally, but the foreign one still runs, so the payment
  // stays.
  assert.ok(readLog().includes("for the surgery"));

  // Unlike SIGKILL above, the default SIGTERM lets the program save and log that as its last line,
  // which marks a normal end.
  foreign.kill();
  await once(foreign, "exit");
  assert.match(readLog(), /Stored ok\n$/);
  await emptyLeftLog(launch.simplewalletExePath);
  assert.equal(readLog(), "");

  // Text from before the start goes too once the only program has ended normally.
  writeFileSync(log, "for the surgery");
  await startSimplewallet({ ...launch });
  await waitForWalletRpcReady();
  await stopSimplewallet();
  assert.equal(readLog(), "");
});
