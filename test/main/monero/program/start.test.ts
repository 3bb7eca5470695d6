/*
 * Starts and stops real wallet programs, and shell scripts in their place, to check the login, the
 * reuse of a running program, the choice of a port and what happens when starts and stops overlap.
 * getLiveProgram() shows the current process as soon as it exists, often before it's ready, so
 * many tests poll it to act in the middle of a start. State is shared by the whole process, so
 * prepareLaunch() has each test stop its program at the end.
 */
import { dataFolder } from "../../../support/data-folder.js";
import assert from "node:assert/strict";
import { execFileSync } from "node:child_process";
import {
  existsSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  statSync,
  writeFileSync,
} from "node:fs";
import { createServer } from "node:http";
import path from "node:path";
import { type TestContext, test } from "node:test";
import { setTimeout as sleep } from "node:timers/promises";
import { isAlive } from "../../../../app/main/atomic-file.js";
import { getUserDataPaths } from "../../../../app/main/config/folders.js";
import { getLiveProgram, getProcessInstance } from "../../../../app/main/monero/running-program.js";
import { startMoneroWalletRpc } from "../../../../app/main/monero/program/start.js";
import { stopMoneroWalletRpc } from "../../../../app/main/monero/program/stop.js";
import { walletRpcCall } from "../../../../app/main/monero/rpc/calls.js";
import { getMoneroState } from "../../../../app/main/monero/state.js";
import { REAL_WALLET_PROGRAM } from "../../../../peers/monero/programs.js";
import { moneroIsMissing } from "../../../../peers/monero/index.js";
import { freePort } from "../../../support/free-port.js";

const withMonero = { skip: moneroIsMissing };
/**
 * Prints what the application takes for a port conflict, and exits as a program without a port
 * would.
 */
const FINDS_PORT_TAKEN = "echo Failed to bind IPv4; exit 1";
const loginFolder = path.join(getUserDataPaths().userData, "monero-login");

async function prepareLaunch(t: TestContext, walletRpcExePath = REAL_WALLET_PROGRAM) {
  t.after(() => stopMoneroWalletRpc());
  return {
    daemonAddress: `127.0.0.1:${await freePort()}`,
    rpcBindIp: "127.0.0.1",
    walletDir: path.join(dataFolder, "wallets"),
    walletRpcExePath,
  };
}

/** A program that waits until it's told to become the real one, with the login that it was given at first. */
function createLateProgram() {
  const folder = mkdtempSync(path.join(dataFolder, "late-"));
  const program = path.join(folder, "monero-wallet-rpc");
  const go = path.join(folder, "go");
  // Each argument is taken from the front and put back at the end, so after one round all are in
  // their old order. The login file is copied because the application deletes its own when a start
  // is over, perhaps before the real program gets to read it.
  const script = `#!/bin/sh
for argument do
  shift
  case $argument in
    --config-file=*) cp "\${argument#*=}" "${folder}/login"; argument="--config-file=${folder}/login" ;;
  esac
  set -- "$@" "$argument"
done
while [ ! -e "${go}" ]; do sleep 0.05; done
exec ${REAL_WALLET_PROGRAM} "$@"
`;
  writeFileSync(program, script, { mode: 0o755 });
  return { program, letGo: () => writeFileSync(go, "") };
}

test(
  "the program runs with a login that no other user of the machine can learn",
  withMonero,
  async (t) => {
    const launch = await prepareLaunch(t);
    const starting = startMoneroWalletRpc(launch);
    // The folder exists only during a start, so it has to be caught while the start is under way.
    while (!existsSync(loginFolder)) await sleep(5);
    const file = path.join(loginFolder, readdirSync(loginFolder)[0]!);
    assert.deepEqual(
      [loginFolder, file].map((it) => statSync(it).mode & 0o777),
      [0o700, 0o600],
    );

    const started = await starting;
    assert.equal(existsSync(loginFolder), false);
    const { child, login, rpcUrl } = getLiveProgram()!;
    assert.deepEqual(started, { rpcUrl, reusedExisting: false });
    // Other users can read the command line of a process, so the password mustn't be in it. The
    // check for the wallet folder makes sure that the right text was read.
    const commandLine = readFileSync(`/proc/${child.pid}/cmdline`, "utf8");
    assert.ok(commandLine.includes("--wallet-dir=") && !commandLine.includes(login.password));
    // A request without the login is turned away, while the one below, which uses it, gets a
    // result.
    assert.equal((await fetch(rpcUrl, { method: "POST", body: "{}" })).status, 401);
    assert.ok((await walletRpcCall({ method: "get_version" })).result);
  },
);

test(
  "reuses a program for the same node, and replaces it for another one",
  withMonero,
  async (t) => {
    const launch = await prepareLaunch(t);
    await startMoneroWalletRpc(launch);
    const first = getLiveProgram()!;
    // An empty address asks for no particular node, so the running program will do.
    for (const daemonAddress of [launch.daemonAddress, ""]) {
      const again = await startMoneroWalletRpc({ ...launch, daemonAddress });
      assert.deepEqual(again, { rpcUrl: first.rpcUrl, reusedExisting: true });
    }
    await startMoneroWalletRpc({ ...launch, daemonAddress: "127.0.0.1:1" });
    const second = getLiveProgram()!;
    // An exit code of 0 means that the first program ended by itself. After a kill by signal it
    // would be null.
    assert.equal(first.child.exitCode, 0);
    assert.ok(second.instance > first.instance);
    assert.notEqual(second.login.password, first.login.password);
    assert.deepEqual(
      [getMoneroState().status, getMoneroState().daemonAddress],
      ["running", "127.0.0.1:1"],
    );
  },
);

test(
  "takes another port when another program was faster, and leaves that program alone",
  withMonero,
  async (t) => {
    const { program, letGo } = createLateProgram();
    const starting = startMoneroWalletRpc(await prepareLaunch(t, program));
    // The port has been chosen by now, but the script still holds the real program back, which
    // leaves time to occupy that port.
    while (!getLiveProgram()) await sleep(5);
    const { rpcPort } = getLiveProgram()!;
    let calls = 0;
    const server = createServer((_, response) => {
      calls += 1;
      response.end();
    });
    await new Promise<void>((resolve) => server.listen(rpcPort, "127.0.0.1", resolve));
    t.after(() => server.close());
    // The real program now finds its port taken and ends. The file stays, so the script doesn't
    // wait again on the next attempt.
    letGo();
    const started = await starting;
    assert.ok("rpcUrl" in started && !started.rpcUrl.includes(`:${rpcPort}/`));
    // The other program must get no request at all, not even one to see who is there, and must
    // still be running.
    assert.deepEqual([calls, server.listening], [0, true]);
  },
);

test(
  "ends a program that a crashed application left behind, even if it is stuck",
  withMonero,
  async (t) => {
    const launch = await prepareLaunch(t);
    // This start and stop put a copy of the program into the runtime folder. What is left behind
    // below has to run from there, as it would after a crash.
    await startMoneroWalletRpc(launch);
    await stopMoneroWalletRpc();
    const { moneroRuntimePath } = getUserDataPaths();
    const port = await freePort();
    const args = [`--wallet-dir=${launch.walletDir}`, `--rpc-bind-port=${port}`];
    const options = ["--disable-rpc-login", "--rpc-ssl=disabled", "--log-file=/dev/null"];
    // Not as a child of this process.
    const start = '"$@" >/dev/null 2>&1 & echo $!';
    const command = ["-c", start, "sh", moneroRuntimePath, ...args, ...options];
    for (const isStuck of [false, true]) {
      const left = Number(execFileSync("/bin/sh", command, { encoding: "utf8" }));
      t.after(() => isAlive(left) && process.kill(left, "SIGKILL"));
      // Any reply counts as running, whatever its status. A refused connection gives null.
      const isUp = () => fetch(`http://127.0.0.1:${port}/json_rpc`).catch(() => null);
      while (!(await isUp())) await sleep(50);
      // A suspended process doesn't act on a polite request to end, so only a forced kill gets rid
      // of it.
      if (isStuck) process.kill(left, "SIGSTOP");

      const startedAt = performance.now();
      const starting = startMoneroWalletRpc(launch);
      // Gives the start a moment to come to the point where it waits for the old program.
      await sleep(0);
      assert.equal(getMoneroState().awaitsLeftRun, true);
      assert.ok("rpcUrl" in (await starting));
      assert.ok(performance.now() - startedAt < 15_000);
      assert.deepEqual([getMoneroState().awaitsLeftRun, await isUp()], [false, null]);
      await stopMoneroWalletRpc();
    }
  },
);

test(
  "a stop during a start takes effect, however far the start has come",
  withMonero,
  async (t) => {
    const launch = await prepareLaunch(t, createLateProgram().program);
    // The first round stops right after the call, the second once a process exists. letGo() is
    // never called, so neither start can finish by itself.
    for (const isUnderWay of [() => true, () => getLiveProgram() !== null]) {
      const starting = startMoneroWalletRpc(launch);
      while (!isUnderWay()) await sleep(5);
      await stopMoneroWalletRpc();
      // A stopped start resolves with this result and doesn't reject, as nothing has failed.
      assert.deepEqual(await starting, { stopped: true });
      assert.deepEqual([getLiveProgram(), getMoneroState().status], [null, "stopped"]);
      assert.equal(existsSync(loginFolder), false);
    }
  },
);

test("a start right after a stop gets a program", withMonero, async (t) => {
  const launch = await prepareLaunch(t);
  const first = startMoneroWalletRpc(launch);
  while (!getLiveProgram()) await sleep(5);
  // Not awaited, so that the second start is requested while the stop is still under way.
  void stopMoneroWalletRpc();
  const second = startMoneroWalletRpc(launch);
  assert.deepEqual(await first, { stopped: true });
  assert.ok("rpcUrl" in (await second));
});

test(
  "the next start uses a program that was too slow for the one before",
  withMonero,
  async (t) => {
    const { program, letGo } = createLateProgram();
    const launch = await prepareLaunch(t, program);
    const starting = startMoneroWalletRpc(launch, { readyTimeoutMs: 2_000 });
    await assert.rejects(starting, /^Error: monero-wallet-rpc did not become ready in time\.$/);
    // Running out of time doesn't end the program: the state stays "starting", so the next start
    // can take it over. The login file is gone already, and the script goes on with its copy.
    assert.deepEqual([getMoneroState().status, existsSync(loginFolder)], ["starting", false]);
    // Until a start has found the program ready, calls are refused.
    await assert.rejects(walletRpcCall({ method: "get_version" }), /No Monero wallet backend/);
    letGo();
    const again = await startMoneroWalletRpc(launch);
    assert.equal("reusedExisting" in again && again.reusedExisting, true);
    assert.equal(getMoneroState().status, "running");
  },
);

/** A program that only runs this shell command. */
function createBrokenProgram(command: string): string {
  const program = path.join(mkdtempSync(path.join(dataFolder, "broken-")), "monero-wallet-rpc");
  writeFileSync(program, `#!/bin/sh\n${command}\n`, { mode: 0o755 });
  return program;
}

test("a program that ends at once says why there is no wallet", async (t) => {
  // The last value is how many processes one start may use up. An ordinary failure is final after
  // the first, while a taken port leads to three more attempts.
  const cases: [command: string, message: RegExp, starts: number][] = [
    ["exit 3", /^Error: monero-wallet-rpc exited before RPC became ready \(exit 3\)\.$/, 1],
    [FINDS_PORT_TAKEN, /^Error: Another program took the port .* Try again\.$/, 4],
  ];
  for (const [command, message, starts] of cases) {
    const launch = await prepareLaunch(t, createBrokenProgram(command));
    const before = getProcessInstance();
    await assert.rejects(startMoneroWalletRpc(launch), message);
    // The number rises by one with each process, so the difference counts the attempts.
    assert.equal(getProcessInstance(), before + starts);
  }
});

test("a stop ends the search for a port", async (t) => {
  const launch = await prepareLaunch(t, createBrokenProgram(FINDS_PORT_TAKEN));
  const before = getProcessInstance();
  const starting = startMoneroWalletRpc(launch);
  // A rise of 2 means that the first attempt has failed and the second has begun. The stop then
  // has to prevent the rest of the four.
  while (getProcessInstance() < before + 2) await sleep(1);
  await stopMoneroWalletRpc();
  assert.deepEqual(await starting, { stopped: true });
});
