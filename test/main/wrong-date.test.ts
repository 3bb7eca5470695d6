/*
 * Starts local HTTPS servers whose certificates have expired or aren't valid yet, and checks when
 * a failed connection is blamed on the computer's date. The before hook fills in the server
 * addresses, so they may be read only inside the tests, not while the module loads.
 */
import assert from "node:assert/strict";
import { once } from "node:events";
import { readFileSync } from "node:fs";
import https from "node:https";
import type { AddressInfo } from "node:net";
import { after, before, test } from "node:test";
import { RpcManager } from "../../app/main/ethereum-rpc/manager.js";
import "../../app/main/monero/requests/node.js";
import { askExchanges } from "../../app/main/swap/ask-exchanges.js";
import { qdFetch } from "../../app/main/swap/ionic/server.js";
import { request } from "../support/request.js";

const today = new Date().toLocaleDateString("en-US", { dateStyle: "long" });
const WRONG_DATE = `This computer's date seems wrong: it says ${today}. Please correct it.`;
/**
 * Stands for an endpoint that refuses the connection, so no certificate is ever seen.
 */
const silent = "https://localhost:1";
const servers: https.Server[] = [];
let expired = "";
let otherExpired = "";
let future = "";

/**
 * The PEM file holds both key and certificate. Port 0 lets the system choose a free port, which is
 * known only after "listening".
 */
async function listen(certificate: string): Promise<string> {
  const pem = readFileSync(new URL(`../support/${certificate}`, import.meta.url));
  const server = https.createServer({ key: pem, cert: pem });
  servers.push(server);
  await once(server.listen(0, "localhost"), "listening");
  return `https://localhost:${(server.address() as AddressInfo).port}`;
}

before(async () => {
  expired = await listen("expired-certificate.pem");
  otherExpired = await listen("expired-certificate.pem");
  future = await listen("future-certificate.pem");
});
after(() => servers.forEach((server) => server.close()));

test("names the computer's date only if that explains why no endpoint can be reached", async () => {
  // A single expired certificate may be that server's own neglect, so it takes a second endpoint
  // with a certificate problem to blame the date. One from the future is enough by itself. An
  // endpoint that fails for another reason rules the explanation out, whichever comes first.
  const cases: [endpoints: string[], isNamed: boolean][] = [
    [[expired, otherExpired], true],
    [[future, expired], true],
    [[future], true],
    [[expired], false],
    [[silent, future], false],
    [[future, silent], false],
  ];
  for (const [at, [endpoints, isNamed]] of cases.entries()) {
    const answer = new RpcManager({ endpoints }).request("eth_blockNumber");
    const start = isNamed ? WRONG_DATE : "No Ethereum RPC endpoint is reachable";
    await assert.rejects(answer, ({ message }: Error) => message.startsWith(start), String(at));
  }
});

test("names the date for swaps and for a Monero node, too", async (t) => {
  const { wrongDate } = await request("monero:getinfo", { daemonAddress: future });
  assert.equal(wrongDate, WRONG_DATE);
  const unexplained = await request("monero:getinfo", { daemonAddress: expired });
  assert.equal(unexplained.wrongDate, undefined);

  // Kept before the mock is installed; otherwise the replacement would call itself without end.
  // Whatever address the code asks for, the connection goes to the server with the future
  // certificate.
  const realFetch = fetch;
  t.mock.method(globalThis, "fetch", () => realFetch(future));
  for (const ask of [askExchanges, qdFetch]) {
    await assert.rejects(ask("/rate"), { message: WRONG_DATE, status: 0 });
  }
});
