/*
 * Tests createChainLink, which stands between a wallet program and its node, by playing both ends
 * over real local connections. connect starts an HTTP server as the node, whose answer each test
 * supplies, and sends the program's requests to the link's own address. A test then compares what
 * comes out of the link with what the link reports about the node. Block replies are built by
 * blocks, and BUSY is the reply that shows that the program was put off. Nodes, links and agents
 * are closed together once the last test is done.
 */
import assert from "node:assert/strict";
import { once } from "node:events";
import http, { type RequestListener } from "node:http";
import type { AddressInfo } from "node:net";
import { buffer } from "node:stream/consumers";
import { after, test } from "node:test";
import { setTimeout as delay } from "node:timers/promises";
import { createChainLink } from "../../../../app/main/zano/program/chain-link.js";

/**
 * Given to the link as silenceMs. The test with a slow but living node waits a fifth of it, 50 ms,
 * in each of two rounds, so about 100 of the 250 ms have passed when the reply goes on.
 */
const SILENCE_MS = 250;
const HEADER = "011101010101020101";
const BUSY = hex(`${HEADER}04067374617475730a1042555359`);
const BLOCK_ID = "cc608f59f8080e2fbfe3c8c80eb6e6a953d47cf2d6aebd345bada3a1cab99852";
const OPTIONS =
  "106d5f72657475726e5f636f6d706163740b010e6d696e696d756d5f686569676874050000000000000000";
/** The program's requests for a wallet that knows a single block, and for one that knows two. */
const NEW_WALLET = hex(`${HEADER}0c09626c6f636b5f6964730a80${BLOCK_ID}${OPTIONS}`);
const OLD_WALLET = hex(`${HEADER}0c09626c6f636b5f6964730a0101${BLOCK_ID}${BLOCK_ID}${OPTIONS}`);
const FIRST_BLOCK = '{"id":"0","jsonrpc":"2.0","method":"get_blocks_details","params":{"count":1}}';

/**
 * Filled by connect and run once for the whole file. A node that a test has stopped itself is
 * stopped again here, which is harmless because close without a callback doesn't throw on a closed
 * server.
 */
const ends: (() => unknown)[] = [];
after(() => ends.forEach((end) => end()));

function hex(digits: string): Buffer {
  return Buffer.from(digits, "hex");
}

/**
 * The value follows its leading byte as eight bytes, lowest first, so number(6) gives
 * 050600000000000000. A negative value throws.
 */
function number(value: number): string {
  const bytes = Buffer.alloc(8);
  bytes.writeBigUInt64LE(BigInt(value));
  return `05${bytes.toString("hex")}`;
}

/** The real node's reply, but with empty blocks. */
function blocks({ start = 0, count = 0, height = 0, status = "OK" }): Buffer {
  // Buffer.from keeps only the low eight bits, so count * 4 and status.length * 4 must stay below
  // 256, which allows 63 blocks or characters. The most used here is 51 blocks: 204, or cc.
  const byte = (value: number) => Buffer.from([value]).toString("hex");
  const list = `06626c6f636b738c${byte(count * 4)}${"0405626c6f636b0a00".repeat(count)}`;
  return hex(
    `${HEADER}${count ? `14${list}` : "10"}1063757272656e745f68617264666f726b${number(6)}` +
      `0e63757272656e745f686569676874${number(height)}0c73746172745f686569676874${number(start)}` +
      `067374617475730a${byte(status.length * 4)}${Buffer.from(status).toString("hex")}`,
  );
}

/** A node that replies with `answer`, a link to it, and a program that asks over a single connection. */
async function connect(answer: RequestListener, { readHeight = 1, maxReplyBytes = 1e6 } = {}) {
  // /getheight is answered here, so a test's answer never sees it and the requests that a test
  // counts don't include it.
  const node = http.createServer((request, response) => {
    if (request.url === "/getheight") response.end('{"height":1,"status":"OK"}');
    else answer(request, response);
  });
  // Port 0 lets the system choose a free port, which can be read only after "listening".
  await once(node.listen(0, "127.0.0.1"), "listening");
  const address = `127.0.0.1:${(node.address() as AddressInfo).port}`;
  const options = { readHeight: () => readHeight, silenceMs: SILENCE_MS, maxReplyBytes };
  const link = await createChainLink(address, options);
  // With one socket at most, requests queue up behind each other. A second local port in ports
  // therefore means that the link has closed the program's connection.
  const agent = new http.Agent({ keepAlive: true, maxSockets: 1 });
  // close alone would leave open connections working, so they are ended too.
  const stopNode = () => node.close().closeAllConnections();
  ends.push(
    stopNode,
    () => link.close(),
    () => agent.destroy(),
  );
  const ports = new Set<number | undefined>();

  // The default is a request for blocks by a wallet that knows two. content-length counts
  // characters for a string, so a text body must be ASCII.
  async function ask(path = "/getblocks.bin", body: Buffer | string = OLD_WALLET) {
    const headers = { "content-length": body.length };
    const request = http.request(`http://${link.address}${path}`, { headers, agent });
    // "response" comes with the headers. A reply that breaks off after them makes buffer reject,
    // so the test fails instead of comparing half a body.
    const [reply] = (await once(request.end(body), "response")) as [http.IncomingMessage];
    ports.add(reply.socket.localPort);
    return { status: reply.statusCode, body: await buffer(reply) };
  }
  const isPutOff = async (path?: string, body?: Buffer) =>
    (await ask(path, body)).body.equals(BUSY);
  return { link, ask, isPutOff, stopNode, countConnections: () => ports.size };
}

test("passes the program's requests on as they are, and keeps its connection whatever the node does", async () => {
  const received: unknown[] = [];
  const { ask, link, isPutOff, stopNode, countConnections } = await connect((request, response) => {
    void buffer(request).then((body) => {
      const { method, url, headers } = request;
      received.push([
        method,
        url,
        headers["content-type"],
        headers["content-length"],
        String(body),
      ]);
      // The node asks to close the connection and sends its body in two parts. The first must not
      // reach the program's connection, and the parts must arrive as one whole.
      response.setHeader("connection", "close").setHeader("x-node", "1").write('{"result":');
      response.end("{}}");
    });
  });
  const question = '{"method":"get_alias_details"}';
  const reply = await ask("/json_rpc", question);
  assert.deepEqual([reply.status, String(reply.body)], [200, '{"result":{}}']);
  // The question has 30 characters, and the missing content type shows that the link adds none.
  assert.deepEqual(received, [["GET", "/json_rpc", undefined, "30", question]]);

  stopNode();
  // Stopping the node changes nothing by itself: the link calls it silent only after requests have
  // failed.
  assert.equal(link.isNodeSilent(), false);
  assert.equal((await ask("/json_rpc", question)).status, 503);
  assert.equal(await isPutOff(), true);
  assert.equal(link.isNodeSilent(), true);
  // After cut a request for the pool is put off as well, still over the first connection.
  link.cut();
  assert.equal(await isPutOff("/get_tx_pool.bin"), true);
  assert.equal(countConnections(), 1);
});

test("holds back blocks at once, lets payments through, and fetches no block twice for that", async () => {
  // Holds each reply that the node has begun, so its length is also the number of requests other
  // than /json_rpc that reached the node.
  const arriving: http.ServerResponse[] = [];
  const reply = blocks({ count: 3, height: 9 });
  const { ask, isPutOff, link } = await connect(({ url }, response) => {
    if (url === "/json_rpc") return void response.end("{}");
    // Only 20 bytes go out, which keeps the fetch under way until the test ends the reply.
    response.write(reply.subarray(0, 20));
    arriving.push(response);
  });
  for (let calls = 0; calls < 2; calls++) {
    const pending = isPutOff();
    // Gives the request time to reach the node before blocks are held back.
    await delay(SILENCE_MS / 5);
    await link.holdBlocks(async () => {
      assert.equal(await pending, true);
      assert.equal(await isPutOff("/get_tx_pool.bin"), true);
      assert.equal((await ask("/json_rpc", "{}")).status, 200);
    });
  }
  // The second round joined the fetch of the first, and the pool requests never reached the node.
  assert.equal(arriving.length, 1);
  // Blocks held back on purpose don't count as silence, and as the program was given none, no
  // height is read yet.
  assert.deepEqual([link.isNodeSilent(), link.readHeight()], [false, null]);
  arriving[0]!.end(reply.subarray(20));
  assert.deepEqual((await ask()).body, reply);
  // This is start 0 plus 3 blocks, not the node's height of 9.
  assert.equal(link.readHeight(), 3);

  void ask();
  await delay(SILENCE_MS / 5);
  // A reply that has been handed over isn't kept for the next request, which fetches anew.
  assert.equal(arriving.length, 2);
});

test("shows the program no part of a reply that doesn't arrive whole, is too large, or isn't a node's", async () => {
  const whole = blocks({ count: 30, height: 30 });
  // The limit below is exactly whole.length, so a single whole reply would fit and the doubled one
  // can't. "falls silent" sends every byte but never ends the response, so even complete contents
  // don't count without the end.
  const replies: [what: string, answer: RequestListener][] = [
    ["silent", () => {}],
    ["breaks off", (_, response) => response.write(whole, () => response.destroy())],
    ["falls silent", (_, response) => response.write(whole)],
    ["too large", (_, response) => response.end(Buffer.concat([whole, whole]))],
    ["a proxy's page", (_, response) => response.writeHead(502).end("<html>")],
  ];
  for (const [what, answer] of replies) {
    const { isPutOff, link } = await connect(answer, { maxReplyBytes: whole.length });
    assert.equal(await isPutOff(), true, what);
    // Asked again because a failed reply must not be handed out later either.
    assert.equal(await isPutOff(), true, what);
    assert.equal(link.isNodeSilent(), true, what);
    assert.equal(link.readHeight(), null, what);
  }
});

test("lets a refusal through to a new wallet until it knows the first block, and never to another one", async () => {
  let status = "GENESIS_MISMATCH";
  let knowsBlock = false;
  const { ask, isPutOff, link } = await connect(({ url }, response) => {
    if (url === "/getblocks.bin") response.end(blocks({ status, height: 922 }));
    else response.end(knowsBlock ? '{"result":{"blocks":[{}],"status":"OK"}}' : "{}");
  });
  // The wallet that knows two blocks gets BUSY instead of the refusal, which shows only in
  // isRefused.
  assert.equal(await isPutOff(), true);
  assert.equal(link.isRefused(), true);

  assert.deepEqual((await ask("/getblocks.bin", NEW_WALLET)).body, blocks({ status, height: 922 }));
  assert.equal(link.isRefused(), false);
  // The node's {} names no block, so the refusal still gets through to the new wallet. Once the
  // answer holds one, the same refusal is held back.
  await ask("/json_rpc", FIRST_BLOCK);
  assert.equal(await isPutOff("/getblocks.bin", NEW_WALLET), false);
  knowsBlock = true;
  await ask("/json_rpc", FIRST_BLOCK);
  assert.equal(await isPutOff("/getblocks.bin", NEW_WALLET), true);
  assert.equal(link.isRefused(), true);
  // The refusals carried a height of 922, but no height is taken from them. The same number counts
  // as soon as the status is OK.
  assert.deepEqual([link.readHeight(), link.nodeHeight()], [null, null]);

  status = "OK";
  await ask();
  assert.equal(link.isRefused(), false);
  assert.equal(link.nodeHeight(), 922);
});

test("hides a node that is far behind what the wallet has read, before or since it was opened", async () => {
  let chain = { start: 994, count: 1, height: 995 };
  const { isPutOff, link } = await connect((_, response) => response.end(blocks(chain)), {
    readHeight: 1000,
  });
  // The read height becomes start + count of a reply that is let through, as in 999 + 51 = 1050,
  // and may go down, as in 1040 + 5 = 1045. A hidden reply leaves it alone. A node 5 blocks behind
  // is let through, while one at 1001 against 1050, 49 behind, is hidden.
  const cases: [chain: typeof chain, isBehind: boolean, readHeight: number][] = [
    [{ start: 994, count: 1, height: 995 }, false, 995],
    [{ start: 850, count: 50, height: 900 }, true, 995],
    [{ start: 999, count: 51, height: 1200 }, false, 1050],
    [{ start: 1000, count: 1, height: 1001 }, true, 1050],
    [{ start: 1040, count: 5, height: 1045 }, false, 1045],
  ];
  for (const [next, isBehind, readHeight] of cases) {
    chain = next;
    assert.equal(await isPutOff(), isBehind);
    const seen = [link.isNodeBehind(), link.nodeHeight(), link.readHeight()];
    assert.deepEqual(seen, [isBehind, next.height, readHeight]);
  }
});

test("counts the payments that the node may have, and what it said to them", async () => {
  let answer: RequestListener = (_, response) => response.destroy();
  const { ask, link, stopNode } = await connect((request, response) => {
    // Answers only when the whole payment has arrived, so the node really has it even if it then
    // drops the connection. answer is looked up for each request, which lets the test replace it.
    request.resume().once("end", () => answer(request, response));
  });
  const pay = async () => (await ask("/sendrawtransaction", '{"tx_as_hex":"04"}')).status;
  assert.equal(await pay(), 503);
  // No reply came, yet the payment counts as handed out, since the node may have it.
  assert.deepEqual(link.countPayments(), { handedOut: 1, accepted: 0, refused: 0 });
  for (const status of ["OK", "Failed", "Not relayed"]) {
    answer = (_, response) => response.end(JSON.stringify({ status }));
    assert.equal(await pay(), 200);
  }
  // "Not relayed" is handed out but is neither accepted nor refused, hence 4, 1 and 1.
  assert.deepEqual(link.countPayments(), { handedOut: 4, accepted: 1, refused: 1 });
  stopNode();
  assert.equal(await pay(), 503);
  link.cut();
  assert.equal(await pay(), 503);
  // Neither a node that can't be reached nor a link that is cut can have the payment, so the count
  // stays.
  assert.equal(link.countPayments().handedOut, 4);
});
