import assert from "node:assert/strict";
import { spawn } from "node:child_process";
import { once } from "node:events";
import { copyFileSync, mkdtempSync, rmSync } from "node:fs";
import os from "node:os";
import path from "node:path";
import { type TestContext, test } from "node:test";
import {
  listeningInodes,
  listeningPids,
  releasePort,
} from "../../../app/main/wallet-program/port-owner.js";

/** A program of this name that listens; `onTerminate` is what it does when told to end. */
async function listen(t: TestContext, name: string, onTerminate: string) {
  const folder = mkdtempSync(path.join(os.tmpdir(), "port-owner-"));
  const program = path.join(folder, name);
  copyFileSync(process.execPath, program);
  const script = `process.on("SIGTERM", () => { ${onTerminate} });
    const server = require("net").createServer().listen(0, "127.0.0.1", () => console.log(server.address().port))`;
  const child = spawn(program, ["-e", script]);
  t.after(() => {
    child.kill("SIGKILL");
    rmSync(folder, { recursive: true });
  });
  const [port] = (await once(child.stdout, "data")) as [Buffer];
  return { child, port: Number(port), ended: once(child, "exit") };
}

test("a wallet program on the port may save before it ends", async (t) => {
  const { port, ended } = await listen(t, "wallet", "setTimeout(() => process.exit(7), 150)");
  await releasePort(port, "wallet");
  assert.deepEqual(await ended, [7, null]);
});

test("a wallet program that doesn't end is killed", async (t) => {
  const { port, ended } = await listen(t, "wallet", "");
  await releasePort(port, "wallet", { graceMs: 50 });
  assert.deepEqual(await ended, [null, "SIGKILL"]);
});

test("anything else on the port is left alone", async (t) => {
  const { port, child } = await listen(t, "database", "process.exit()");
  const message = `Port ${port} is in use by database. Close it, or choose another RPC port in Settings.`;
  await assert.rejects(releasePort(port, "wallet"), { message });
  assert.equal(child.exitCode, null);
});

test("a port is not mistaken for a longer one, nor a client for a server", () => {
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
