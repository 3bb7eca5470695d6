import assert from "node:assert/strict";
import { once } from "node:events";
import { createServer, type RequestListener } from "node:http";
import type { AddressInfo } from "node:net";
import { type TestContext, test } from "node:test";
import { gzipSync } from "node:zlib";
import { fetchWhole } from "../../app/contract/fetch-whole.js";

async function serve(t: TestContext, listener: RequestListener): Promise<string> {
  const server = createServer(listener).listen(0, "127.0.0.1");
  t.after(() => server.close().closeAllConnections());
  await once(server, "listening");
  return `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
}

test("returns an answer as it was sent, whatever its status", async (t) => {
  const address = await serve(t, ({ method, url }, response) => {
    const status = Number(url!.slice(1));
    response.writeHead(status, { "Content-Type": "text/x" }).end(status === 204 ? "" : method);
  });
  for (const [status, body] of [
    [200, "POST"],
    [204, ""],
    [503, "POST"],
  ] as const) {
    const limits = { timeoutMs: 5000, maxBytes: 4 };
    const answer = await fetchWhole(`${address}/${status}`, limits, { method: "POST" });
    assert.deepEqual([answer.status, await answer.text()], [status, body]);
    assert.equal(answer.headers.get("content-type"), "text/x");
  }
});

test("stops unpacking an answer that exceeds the limit", async (t) => {
  const megabyte = gzipSync(Buffer.alloc(1_000_000, " "));
  const address = await serve(t, (_, response) => {
    response.writeHead(200, { "Content-Encoding": "gzip" });
    response.end(Buffer.concat(Array<Buffer>(500).fill(megabyte)));
  });
  const before = process.memoryUsage.rss();
  await assert.rejects(fetchWhole(address, { timeoutMs: 20_000 }), /too large/);
  assert.ok(process.memoryUsage.rss() - before < 200_000_000);
});

test("gives up in time on an answer that only trickles in", { timeout: 10_000 }, async (t) => {
  const address = await serve(t, (_, response) => {
    const drip = setInterval(() => response.write(" "), 10);
    response.on("close", () => clearInterval(drip));
  });
  await assert.rejects(fetchWhole(address, { timeoutMs: 100 }), { name: "TimeoutError" });
});
