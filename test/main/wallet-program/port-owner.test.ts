/*
 * Checks how the process that listens on a port is found: once with a real server in a child
 * process, and once with fixed tables in the formats of Linux and Windows.
 */
import assert from "node:assert/strict";
import { spawn } from "node:child_process";
import { once } from "node:events";
import { test } from "node:test";
import {
  isListeningOn,
  listeningInodes,
  listeningPids,
} from "../../../app/main/wallet-program/port-owner.js";

test("tells the process that listens on a port from any other", async (t) => {
  // Port 0 lets the system choose a free port, which the child prints once it listens.
  const script = `const server = require("net").createServer()
    .listen(0, "127.0.0.1", () => console.log(server.address().port))`;
  const child = spawn(process.execPath, ["-e", script]);
  t.after(() => child.kill("SIGKILL"));
  const [output] = (await once(child.stdout, "data")) as [Buffer];
  const port = Number(output);
  assert.equal(await isListeningOn(port, child.pid!), true);
  assert.equal(await isListeningOn(port, process.pid), false);
});

test("doesn't mistake a port for a longer one, or a client for a server", () => {
  // Linux writes ports in hexadecimal: 04C7 is 1223 and 2FC9 is 12233. State 0A is a listening
  // socket and 01 an established connection, so of the three rows only inode 1 belongs to a server
  // on port 1223.
  const row = (local: string, state: string, inode: number) =>
    `   0: 0100007F:${local} 00000000:0000 ${state} 00000000:00000000 00:00000000 00000000  1000        0 ${inode} 1 0`;
  const table = [
    "  sl  local_address rem_address   st",
    row("04C7", "0A", 1),
    row("2FC9", "0A", 2),
  ];
  assert.deepEqual(listeningInodes([...table, row("04C7", "01", 3), ""].join("\n"), 1223), ["1"]);

  // Windows translates the state, so a listener can't be recognised by an English word. Process 11
  // listens on IPv4 and IPv6 but is returned once, while the client 12, the longer port 12233 and
  // the UDP row are left out.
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
