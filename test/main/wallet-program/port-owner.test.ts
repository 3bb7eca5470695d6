import assert from "node:assert/strict";
import { spawn } from "node:child_process";
import { once } from "node:events";
import { copyFileSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import os from "node:os";
import path from "node:path";
import { test } from "node:test";
import {
  describePortInUse,
  isListeningOn,
  listeningInodes,
  listeningPids,
} from "../../../app/main/wallet-program/port-owner.js";

test("tells the process that listens on a port from any other", async (t) => {
  const folder = mkdtempSync(path.join(os.tmpdir(), "port-owner-"));
  const program = path.join(folder, "database");
  copyFileSync(process.execPath, program);
  const script = `const server = require("net").createServer()
    .listen(0, "127.0.0.1", () => console.log(server.address().port))`;
  const child = spawn(program, ["-e", script]);
  t.after(() => {
    child.kill("SIGKILL");
    rmSync(folder, { recursive: true });
  });
  const [output] = (await once(child.stdout, "data")) as [Buffer];
  const port = Number(output);
  assert.equal(await isListeningOn(port, child.pid!), true);
  assert.equal(await isListeningOn(port, process.pid), false);
  assert.equal(
    await describePortInUse(port),
    `Port ${port} is in use by database. Close it, or choose another RPC port in Settings.`,
  );
});

test("doesn't mistake a port for a longer one, or a client for a server", () => {
  const row = (local: string, state: string, inode: number) =>
    `   0: 0100007F:${local} 00000000:0000 ${state} 00000000:00000000 00:00000000 00000000  1000        0 ${inode} 1 0`;
  const table = [
    "  sl  local_address rem_address   st",
    row("04C7", "0A", 1),
    row("2FC9", "0A", 2),
  ];
  assert.deepEqual(listeningInodes([...table, row("04C7", "01", 3), ""].join("\n"), 1223), ["1"]);

  const windows = `
Aktive Verbindungen

  Proto  Lokale Adresse         Remoteadresse          Status           PID
  TCP    127.0.0.1:1223         0.0.0.0:0              ABHÖREN          11
  TCP    127.0.0.1:1223         127.0.0.1:50000        HERGESTELLT      12
  TCP    127.0.0.1:12233        0.0.0.0:0              ABHÖREN          13
  TCP    [::1]:1223             [::]:0                 ABHÖREN          11
  UDP    0.0.0.0:1223           *:*                                     14
`.replaceAll("\n", "\r\n");
  assert.deepEqual(listeningPids(windows, 1223), ["11"]);
});

const skip = process.platform === "win32" && "the stand-ins for its tools are shell scripts";

test("on Windows a program's name is looked up only for the message", { skip }, async (t) => {
  const folder = mkdtempSync(path.join(os.tmpdir(), "port-owner-"));
  const calls = path.join(folder, "calls");
  const addTool = (name: string, output: string) =>
    writeFileSync(
      path.join(folder, name),
      `#!/bin/sh\necho "${name} $*" >> '${calls}'\necho '${output}'\n`,
      { mode: 0o755 },
    );
  addTool("netstat", "  TCP    127.0.0.1:1223         0.0.0.0:0              LISTENING        11");
  addTool("tasklist", '"database.exe","11","Console","1","9.000 K"');
  const { PATH } = process.env;
  const platform = Object.getOwnPropertyDescriptor(process, "platform")!;
  process.env.PATH = `${folder}:${PATH}`;
  Object.defineProperty(process, "platform", { ...platform, value: "win32" });
  t.after(() => {
    process.env.PATH = PATH;
    Object.defineProperty(process, "platform", platform);
    rmSync(folder, { recursive: true });
  });

  assert.equal(await isListeningOn(1223, 11), true);
  assert.equal(await isListeningOn(1223, 12), false);
  assert.equal(readFileSync(calls, "utf8"), "netstat -ano\n".repeat(2));
  assert.match(await describePortInUse(1223), /^Port 1223 is in use by database\.exe\./);
});
