/*
 * Tests the link that stands between the wallet program and a Monero node. Local servers act as
 * the node, and ask acts as the program: it sends a request to the link's address and reports
 * status, body and Connection header. The link passes the node's reply on, or answers 503 when it
 * can't get one, so the program is never left waiting. Closing functions gather in one list and
 * run after the last test.
 */
import assert from "node:assert/strict";
import { once } from "node:events";
import { readFileSync } from "node:fs";
import http, { type RequestListener, type Server } from "node:http";
import https from "node:https";
import net, { type AddressInfo } from "node:net";
import { Readable } from "node:stream";
import { buffer } from "node:stream/consumers";
import { after, test } from "node:test";
import { setTimeout as delay } from "node:timers/promises";
import type { TLSSocket } from "node:tls";
import { createChainLink } from "../../../app/main/monero/chain-link.js";

/**
 * Far shorter than a real limit would need to be, so that tests with dead nodes end soon. The
 * delays of the servers are multiples of it.
 */
const SILENCE_MS = 250;
const pem = readFileSync(new URL("../../../peers/electrum/certificate.pem", import.meta.url));

/** Keeps its connection open for as long as it may, as the program does. */
const connection = new http.Agent({ keepAlive: true, maxSockets: 1 });
const ends: (() => unknown)[] = [() => connection.destroy()];
after(() => ends.forEach((end) => end()));

async function listen(server: Server): Promise<number> {
  // close alone waits for connections that are still open, such as those of requests that are
  // never answered, so these are ended as well.
  ends.push(() => server.close().closeAllConnections());
  // Port 0 lets the system pick a free port, which is read from the server afterwards.
  await once(server.listen(0, "localhost"), "listening");
  return (server.address() as AddressInfo).port;
}

async function link(daemonAddress: string) {
  const made = await createChainLink(daemonAddress, { silenceMs: SILENCE_MS });
  ends.push(() => made.close());
  return made;
}

async function ask({ address }: { address: string }, path = "/getblocks.bin") {
  const request = http.request(`http://${address}${path}`, { method: "POST", agent: connection });
  // The reply resolves as soon as its headers are in. The body is collected separately below.
  const [reply] = (await once(request.end("?"), "response")) as [http.IncomingMessage];
  const { connection: announced } = reply.headers;
  return { status: reply.statusCode, body: String(await buffer(reply)), announced };
}

test("reaches nodes that share their host by their own name, with TLS where they speak it", async () => {
  // Tells the client which host it asked for and which name it gave for TLS. A plain socket has no
  // servername, so the default shows that no TLS was used.
  const tellNames: RequestListener = (request, response) => {
    const { servername = "no TLS" } = request.socket as Partial<TLSSocket>;
    response.end(`${request.headers.host} ${servername}`);
  };
  const secure = await listen(https.createServer({ key: pem, cert: pem }, tellNames));
  const plain = await listen(http.createServer(tellNames));
  const bodyFrom = async (address: string) => (await ask(await link(address))).body;

  // The Host header names the node, not the link's own address, which a server needs to tell apart
  // the sites it hosts.
  assert.equal(await bodyFrom(`localhost:${secure}`), `localhost:${secure} localhost`);
  assert.equal(await bodyFrom(`localhost:${plain}`), `localhost:${plain} no TLS`);
  // An address that names the scheme needs a valid certificate.
  assert.equal((await ask(await link(`https://localhost:${secure}`))).status, 503);
});

test("finds TLS after a failed handshake, and never goes back to plain HTTP", async () => {
  const secure = https.createServer({ key: pem, cert: pem }, (_, response) => response.end("TLS"));
  let plainStatus = 400;
  const plain = http.createServer((_, response) => response.writeHead(plainStatus).end("plain"));
  let refusesTls = true;
  // Serves TLS and plain HTTP on one port by looking at the first byte, which is 0x16 for a TLS
  // handshake. Handshakes can be made to fail by dropping the connection.
  const front = net.createServer((socket) => {
    socket.on("error", () => {});
    socket.once("data", (start) => {
      const isTls = start[0] === 0x16;
      if (isTls && refusesTls) return void socket.destroy();
      // The byte was already read, so it's put back before the chosen server takes over. The
      // socket stays paused until the next tick, so that the server has its listeners in place
      // when data flows again.
      socket.pause();
      socket.unshift(start);
      (isTls ? secure : plain).emit("connection", socket);
      process.nextTick(() => socket.resume());
    });
  });
  ends.push(() => front.close());
  await once(front.listen(0, "localhost"), "listening");
  const address = `localhost:${(front.address() as AddressInfo).port}`;
  const node = await link(address);
  // With the handshake refused, the link falls back to plain HTTP and passes on the error status
  // from there. That answer doesn't settle the matter, as the next request reaches TLS.
  assert.equal((await ask(node)).status, 400);
  refusesTls = false;
  assert.equal((await ask(node)).body, "TLS");

  refusesTls = true;
  // Plain HTTP would now answer with success, so a 503 below can only mean that the link didn't
  // use it.
  plainStatus = 200;
  node.cut();
  // Neither going offline and back nor a new link for the same address may forget that the node
  // speaks TLS.
  node.join();
  // The next wallet has a new link.
  for (const made of [node, node, await link(address)]) assert.equal((await ask(made)).status, 503);
  refusesTls = false;
  assert.equal((await ask(node)).body, "TLS");
});

test("waits for a slow node, but not for a dead one until it is back", async (t) => {
  let isDead = false;
  const unanswered: unknown[] = [];
  const port = await listen(
    http.createServer((request, response) => {
      if (isDead) return void unanswered.push(request.url);
      // The blocks take 3.5 * 250 = 875 ms, well past the limit. The quick reply to /get_height is
      // what tells the link that the node is alive.
      if (request.url === "/get_height") response.end("{}");
      else setTimeout(() => response.end("blocks"), 3.5 * SILENCE_MS);
    }),
  );
  const node = await link(`http://localhost:${port}`);
  assert.equal((await ask(node)).body, "blocks");

  isDead = true;
  // The wallet program tries four times, and accepts no calls meanwhile.
  for (let count = 0; count < 4; count++) assert.equal((await ask(node)).status, 503);
  // Of the four requests only the first reached the node, followed by one check of the height. The
  // other three were refused without asking.
  assert.deepEqual(unanswered, ["/getblocks.bin", "/get_height"]);

  isDead = false;
  // Once it is online again, a computer sets its clock, which may have been hours ahead.
  const [clock, running] = [Date.now(), performance.now()];
  t.mock.method(Date, "now", () => clock - 3_600_000);
  // The wall clock goes back an hour while the running time moves on by 15 seconds. A pause
  // measured by Date.now would seem to last an hour longer, so the link has to go by
  // performance.now.
  t.mock.method(performance, "now", () => running + 15_000);
  assert.equal((await ask(node)).body, "blocks");
});

test("gives up on a lost reply even if the node answers other requests, but not on a slow one", async () => {
  async function* slowReply() {
    for (let piece = 1; piece <= 7; piece++) {
      yield String(piece);
      // The pieces come 300 ms apart, each gap longer than the limit of 250 ms, yet the reply must
      // arrive whole.
      await delay(1.2 * SILENCE_MS);
    }
  }
  const port = await listen(
    http.createServer(({ url }, response) => {
      if (url === "/get_height") response.end("{}");
      if (url === "/get_outs.bin") Readable.from(slowReply()).pipe(response);
    }),
  );
  const node = await link(`http://localhost:${port}`);
  assert.equal((await ask(node, "/get_outs.bin")).body, "1234567");
  // The node answers the height but never this request, so a living node alone isn't a reason to
  // wait forever.
  assert.equal((await ask(node)).status, 503);
});

test("answers the program's request when it's cut off, and has it open a new connection after every answer", async () => {
  let answers = false;
  const port = await listen(
    http.createServer((_, response) => {
      if (answers) response.setHeader("Connection", "keep-alive").end("blocks");
    }),
  );
  const node = await link(`http://localhost:${port}`);
  const underWay = ask(node);
  // Half the limit, so the request is under way but hasn't been given up yet. The 503 therefore
  // comes from the cut.
  await delay(SILENCE_MS / 2);
  node.cut();
  // The second request is made while the link is cut, and is answered at once instead of waiting
  // for join.
  const replies = [await underWay, await ask(node)];
  answers = true;
  node.join();
  replies.push(await ask(node));

  // The last reply says "close" although the node sent "keep-alive": the link sets this header
  // itself.
  assert.deepEqual(
    replies.map(({ status, announced }) => [status, announced]),
    [
      [503, "close"],
      [503, "close"],
      [200, "close"],
    ],
  );
});

test("reads no height from a reply that ends within its count of blocks", async () => {
  // Each name follows its length, 12 for "start_height" and 6 for "blocks", and the data stops
  // right after the byte behind "blocks". The latin1 encoding keeps \x8c a single byte, where
  // UTF-8 would make it two.
  const reply = Buffer.from("\x0cstart_height\x05height..\x06blocks\x8c", "latin1");
  const port = await listen(http.createServer((_, response) => response.end(reply)));
  const node = await link(`http://localhost:${port}`);
  assert.equal((await ask(node)).body, String(reply));
  // The program still gets the reply unchanged. The link just reports no height, even though one
  // stood before the cut-off part.
  assert.equal(node.readHeight(), null);
});
