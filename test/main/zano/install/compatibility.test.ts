import assert from "node:assert/strict";
import { mkdtempSync, rmSync, utimesSync, writeFileSync } from "node:fs";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import os from "node:os";
import path from "node:path";
import { type TestContext, test } from "node:test";
import {
  assertSupportedZanoBinary,
  checkZanoBinary,
  parseZanoVersion,
  passwordCompatibilityArgs,
  probeZanoNode,
  recentNodeProbe,
  type RunProgram,
} from "../../../../app/main/zano/install/compatibility.js";

test("allows a weak password where older versions accepted it", () => {
  const isAllowed = (operation: string, password: string) =>
    passwordCompatibilityArgs(operation as "restore", password).length === 1;
  const short = ["abc1234", "~!?@#$%", "^&*_+|{", "}[]()<>", ":;\"'-=/", ".,"];
  for (const password of short) assert.ok(isAllowed("generate", password), password);
  for (const password of ["abcd1234", "a b", "a\\b", "ä", "a`b", "abc\n"]) {
    assert.ok(!isAllowed("generate", password), password);
    assert.ok(isAllowed("restore", password), password);
  }
  assert.ok(!isAllowed("open", "abc"));
});

test("reads the version from the program's banner", () => {
  const cases: [string, string, number][] = [
    ["Zano simplewallet v2.2.3.600[98bbd72]", "2.2.3.600[98bbd72]", 600],
    ["V2.2.3.608[98BBD72]", "2.2.3.608[98BBD72]", 608],
    ["v2.2.3.608 [x]", "2.2.3.608", 608],
  ];
  for (const [text, version, build] of cases) {
    assert.deepEqual(parseZanoVersion(text), { version, build });
  }
  assert.equal(parseZanoVersion("rev2.2.3.608"), null);
});

function programFile(t: TestContext): string {
  const folder = mkdtempSync(path.join(os.tmpdir(), "zano-compat-"));
  t.after(() => rmSync(folder, { recursive: true }));
  const program = path.join(folder, "simplewallet");
  writeFileSync(program, "#!/bin/sh\necho Zano simplewallet v2.2.3.602[ab]\n", { mode: 0o755 });
  return program;
}

test("refuses a program that can't serve the current chain, with the reason", (t) => {
  const cases: [Partial<ReturnType<RunProgram>>, string, RegExp | null][] = [
    [{ stderr: "v2.2.3.603[ab]" }, "ok", null],
    [{ stdout: "v2.2.3.602[ab]" }, "too-old", /backend is v2\.2\.3\.602\[ab\], but/],
    [{ status: -1073741515 }, "missing-runtime", /Visual C\+\+ runtime/],
    [{ status: 0xc0000135 }, "missing-runtime", /Visual C\+\+ runtime/],
    [{ stderr: "version `GLIBC_2.34' not found" }, "old-glibc", /glibc 2\.34/],
    [{ status: 0 }, "unknown", /Couldn't read/],
    [{ error: new Error("ETIMEDOUT") }, "unverified", null],
  ];
  for (const [result, status, refusal] of cases) {
    const program = programFile(t);
    const spawn: RunProgram = () => ({ stdout: "", stderr: "", status: null, ...result });
    assert.equal(checkZanoBinary(program, { spawn }).status, status);
    const check = () => assertSupportedZanoBinary(program, { spawn });
    if (refusal) assert.throws(check, refusal);
    else assert.equal(check().status, status);
  }
});

test("runs a program once for each version of its file", (t) => {
  const program = programFile(t);
  assert.equal(checkZanoBinary(program).status, "too-old");
  let runs = 0;
  const spawn: RunProgram = () => {
    runs += 1;
    return { stdout: "", stderr: "", status: null, error: new Error("too slow") };
  };
  assert.equal(checkZanoBinary(program, { spawn }).status, "too-old");
  assert.equal(runs, 0);
  utimesSync(program, 1, 1);
  for (let i = 0; i < 2; i++)
    assert.equal(checkZanoBinary(program, { spawn }).status, "unverified");
  assert.equal(runs, 2);
});

test("recognises a node by the hard forks it knows, and asks it once a minute", async (t) => {
  let calls = 0;
  let answer: [number, string] = [200, ""];
  const node = createServer((_, response) => {
    calls += 1;
    response.writeHead(answer[0]).end(answer[1]);
  }).listen(0, "127.0.0.1");
  await new Promise((resolve) => node.once("listening", resolve));
  t.after(() => node.close());
  const address = `127.0.0.1:${(node.address() as AddressInfo).port}`;
  const info = (forks: number, status = "OK") =>
    JSON.stringify({ status, height: 9, is_hardfok_active: Array<boolean>(forks).fill(true) });

  const cases: [number, string, boolean, boolean][] = [
    [200, info(8), true, false],
    [200, info(7), true, true],
    [200, info(8, "BUSY"), false, false],
    [500, info(8), false, false],
    [200, "<html>", false, false],
    [200, "null", false, false],
    [200, info(8) + " ".repeat(1e6), false, false],
  ];
  for (const [status, body, reachable, outdated] of cases) {
    answer = [status, body];
    const probe = await probeZanoNode(address);
    assert.deepEqual(
      [probe.reachable, probe.outdated, probe.ok],
      [reachable, outdated, reachable && !outdated],
      body.trim(),
    );
  }

  t.mock.timers.enable({ apis: ["Date"], now: Date.now() });
  answer = [200, info(8)];
  assert.equal((await recentNodeProbe(address)).ok, false);
  assert.equal(calls, cases.length);
  t.mock.timers.setTime(Date.now() + 60_001);
  assert.equal((await recentNodeProbe(address)).ok, true);
  for (const [newest, hasUnknownFork] of [
    [true, true],
    // Its block is still to come.
    [false, false],
  ]) {
    const forks = [...Array<boolean>(8).fill(true), newest];
    answer = [200, JSON.stringify({ status: "OK", height: 9, is_hardfok_active: forks })];
    const probe = await probeZanoNode(address);
    assert.ok(probe.ok && probe.hasUnknownFork === hasUnknownFork);
  }

  for (const [state, isSyncing] of [
    [1, true],
    [2, false],
  ]) {
    answer = [200, JSON.stringify({ status: "OK", daemon_network_state: state })];
    const probe = await probeZanoNode(address);
    assert.ok(probe.reachable && probe.isSyncing === isSyncing);
  }

  node.close();
  node.closeAllConnections();
  const gone = await probeZanoNode(address);
  assert.ok(!gone.reachable && "error" in gone);
});
