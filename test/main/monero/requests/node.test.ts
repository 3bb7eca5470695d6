import assert from "node:assert/strict";
import { once } from "node:events";
import { readFileSync } from "node:fs";
import http, { type Server } from "node:http";
import https from "node:https";
import type { AddressInfo } from "node:net";
import { after, test } from "node:test";
import "../../../../app/main/monero/requests/node.js";
import { request } from "../../../support/request.js";

const pem = readFileSync(new URL("../../../../peers/electrum/certificate.pem", import.meta.url));
const servers: Server[] = [];
after(() => servers.forEach((server) => server.close().closeAllConnections()));

async function listen(server: Server, result: object): Promise<string> {
  servers.push(server);
  server.on("request", (_, response: http.ServerResponse) => {
    response.end(JSON.stringify({ result }));
  });
  await once(server.listen(0, "localhost"), "listening");
  return `localhost:${(server.address() as AddressInfo).port}`;
}

test("accepts only nodes with which the wallet program can work", async () => {
  const plain = await listen(http.createServer(), {
    height: 7,
    target_height: 9,
    status: "BUSY",
  });
  const secure = await listen(https.createServer({ key: pem, cert: pem }), {
    height: 8,
    nettype: "mainnet",
  });
  const empty = await listen(http.createServer(), { height: 0, status: "OK" });
  const test = await listen(http.createServer(), { height: 9, nettype: "stagenet" });
  const ask = (daemonAddress: string) => request("monero:getinfo", { daemonAddress });

  const syncing = { ok: true, height: 7, status: "BUSY", isSyncing: true };
  assert.deepEqual(await ask(` ${plain} `), syncing);
  // Its certificate is self-signed, which is usual.
  assert.deepEqual(await ask(secure), { ok: true, height: 8, status: "OK" });
  assert.deepEqual(await ask(empty), { ok: false, height: 0, status: "OK" });
  const refused = { ok: false, height: 9, status: "OK", ofTestNetwork: true };
  assert.deepEqual(await ask(test), refused);
  for (const address of [`https://${secure}`, "localhost:1", "no address"]) {
    const { ok, error } = await ask(address);
    assert.equal(ok, false, address);
    assert.ok(error, address);
  }
});
