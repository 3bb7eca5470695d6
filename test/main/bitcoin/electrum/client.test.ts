import assert from "node:assert/strict";
import { once } from "node:events";
import { networkInterfaces } from "node:os";
import { test } from "node:test";
import type { BitcoinNetwork } from "../../../../app/contract/records/bitcoin.js";
import { ElectrumClient } from "../../../../app/main/bitcoin/electrum/client.js";
import { MAX_BUFFER_BYTES, MAX_PARTS } from "../../../../app/main/bitcoin/electrum/line-framer.js";
import { BITCOIN_BLOCK, FIRST_HEADERS } from "../../../../peers/electrum/first-headers.js";
import { startElectrum } from "../../../../peers/electrum/index.js";
import { localServers, SILENCE } from "../../../support/electrum-connection.js";

const hasIPv6 = Object.values(networkInterfaces()).some((addresses) =>
  addresses?.some(({ family }) => family === "IPv6"),
);

async function connect(servers = localServers(() => SILENCE), requestTimeoutMs = 5_000) {
  const { createConnection } = servers;
  const client = new ElectrumClient({ host: "one", port: 1, requestTimeoutMs, createConnection });
  await client.connect();
  return { client, server: servers.server() };
}

test("matches replies to their requests, however the bytes arrive", async () => {
  const { client, server } = await connect();
  const answers = Promise.all([client.request("a"), client.request("b"), client.request("c")]);
  const notified = once(client, "notification");
  const text = [
    `{"id":2,"result":"zwei"}\r`,
    `nonsense`,
    ``,
    `{"method":"news","params":["€"]}`,
    `{"id":"1","result":"a text is another id"}`,
    `{"id":3,"result":"drei €"}`,
    `{"id":1,"result":"eins","error":null}`,
  ].join("\n");
  // Sent byte by byte, even single characters arrive in parts.
  for (const byte of Buffer.from(`${text}\n`)) server.send(Buffer.of(byte));
  assert.deepEqual(await answers, ["eins", "zwei", "drei €"]);
  assert.deepEqual(await notified, ["news", ["€"]]);

  const both = Promise.all([client.request("d"), client.request("e")]);
  server.send(`{"id":5,"result":5}\n{"id":4,"result":4}\n`);
  assert.deepEqual(await both, [4, 5]);
});

test("a failed request says whether the server answered it or never got it", async () => {
  const { client, server } = await connect(undefined, 20);
  const errors: [unknown, string][] = [
    [{ code: 1, message: "no such thing" }, "Electrum error: no such thing"],
    [{ code: 7 }, `Electrum error: {"code":7}`],
    ["busy", "Electrum error: busy"],
  ];
  for (const [index, [error, message]] of errors.entries()) {
    const request = client.request("a");
    server.send(`${JSON.stringify({ id: index + 1, error })}\n`);
    await assert.rejects(request, { message, rpcAnswered: true });
  }

  const unanswered = await client.request("late").catch((error: Error) => error);
  assert.deepEqual({ ...(unanswered as Error) }, {}, "neither answered nor unsent");
  assert.equal((unanswered as Error).message, "Electrum request timed out: late");
  server.send(`{"id":4,"result":"too late"}\n`);
  const next = client.request("next");
  server.send(`{"id":5,"result":"still there"}\n`);
  assert.equal(await next, "still there");

  client.on("close", () => assert.fail("a connection that we closed was not lost"));
  const waiting = client.request("f");
  client.close();
  await assert.rejects(waiting, { message: "Electrum connection closed" });
  const unsent = { message: "Electrum client is not connected", notSent: true };
  await assert.rejects(client.request("g"), unsent);
});

test("a lost connection or an oversized message fails the pending requests", async () => {
  const { client, server } = await connect();
  const closed = once(client, "close");
  const waiting = client.request("a");
  server.cut(new Error("wire cut"));
  await assert.rejects(waiting, { message: "wire cut" });
  assert.equal(((await closed) as Error[])[0]!.message, "wire cut");

  const endless = await connect();
  const request = endless.client.request("a");
  endless.server.send(Buffer.alloc(MAX_BUFFER_BYTES, "x"));
  endless.server.send("x");
  await assert.rejects(request, { message: "Electrum framing buffer overflow" });

  const intricate = await connect();
  const history = intricate.client.request("a");
  intricate.server.send(`{"id":1,"result":[${"{},".repeat(MAX_PARTS)}{}]}\n`);
  await assert.rejects(history, { message: "Electrum message with too many parts" });
});

test("gives up on a connection that is never established", async () => {
  const silent = localServers().createConnection;
  const client = new ElectrumClient({
    host: "one",
    port: 1,
    connectTimeoutMs: 20,
    createConnection: (host, port) => silent(host, port, () => {}),
  });
  await assert.rejects(client.connect(), { message: "Timed out connecting to one:1" });
  await assert.rejects(client.connect(), { message: "Already connected" });
  const { createConnection } = localServers(undefined, { isUp: () => false });
  const refused = new ElectrumClient({ host: "two", port: 2, createConnection });
  await assert.rejects(refused.connect(), { message: "two is down" });
});

test("connects to an IPv6 address, with or without brackets", { skip: !hasIPv6 }, async (t) => {
  const network = await startElectrum();
  t.after(() => network.stop());
  for (const host of ["::ffff:127.0.0.1", "[::ffff:127.0.0.1]"]) {
    const client = new ElectrumClient({ host, port: network.server.port });
    await client.connect();
    assert.equal((await client.handshake("signet"))[1], "1.4");
    client.close();
  }
});

test("only accepts a server of the wallet's network, or of a private chain", async () => {
  const chains = Object.entries(FIRST_HEADERS);
  for (const network of ["mainnet", "testnet", "testnet4", "signet"] as const) {
    for (const [chain, header] of chains) {
      const isRight = chain === network || chain === "regtest";
      const { answer } = await greet(network, { result: header.toString("hex") });
      assert.equal(answer, isRight ? "accepted" : "OtherNetworkError", `${network} on ${chain}`);
    }
  }
  assert.equal((await greet("mainnet", REFUSED)).answer, "accepted");
});

test("turns away a coin that split off from Bitcoin, even if the server changes over to it later", async () => {
  const firstBlock = FIRST_HEADERS.mainnet.toString("hex");
  const easyBlock = { height: 980_000, hex: firstBlock };
  const withOtherWork = { height: 980_000, hex: BITCOIN_BLOCK.replace(/..$/, "00") };
  const cases: [newestBlock: object, answer: string][] = [
    [{ result: easyBlock }, "OtherNetworkError"],
    [{ result: withOtherWork }, "OtherNetworkError"],
    [{ result: { height: 980_000 } }, "OtherNetworkError"],
    [REFUSED, "Error"],
  ];
  for (const [newestBlock, expected] of cases) {
    const { answer } = await greet("mainnet", { result: firstBlock }, newestBlock);
    assert.equal(answer, expected, JSON.stringify(newestBlock));
  }

  const { client, server } = await greet("mainnet", { result: firstBlock });
  const heights: unknown[] = [];
  client.on("notification", (_method, [block]) =>
    heights.push((block as { height: number }).height),
  );
  const lost = once(client, "close");
  server.notify("blockchain.headers.subscribe", { height: 840_000, hex: BITCOIN_BLOCK });
  server.notify("blockchain.headers.subscribe", easyBlock);
  await lost;
  assert.deepEqual(heights, [840_000]);
});

const REFUSED = { error: { message: "unknown method" } };

async function greet(
  network: BitcoinNetwork,
  firstBlock: object,
  newestBlock: object = { result: { height: 840_000, hex: BITCOIN_BLOCK } },
) {
  const { client, server } = await connect();
  const greeting = client.handshake(network);
  const answers = [{ result: ["Server", "1.4"] }, firstBlock, newestBlock];
  answers.forEach((answer, index) =>
    server.send(`${JSON.stringify({ id: index + 1, ...answer })}\n`),
  );
  const answer = await greeting.then(
    () => "accepted",
    ({ name }: Error) => name,
  );
  return { client, server, answer };
}
