import assert from "node:assert/strict";
import { once } from "node:events";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { test } from "node:test";
import "../../../../app/main/zano/requests/node.js";
import { request } from "../../../support/request.js";

test("takes only a number for a node's height, which pages show", async (t) => {
  let height: unknown = 9;
  const node = createServer((_, response) => {
    const is_hardfok_active = Array<boolean>(8).fill(true);
    response.end(JSON.stringify({ status: "OK", is_hardfok_active, height }));
  }).listen(0, "127.0.0.1");
  t.after(() => node.close().closeAllConnections());
  await once(node, "listening");
  const daemonAddress = `127.0.0.1:${(node.address() as AddressInfo).port}`;
  assert.equal((await request("daemon:getinfo", { daemonAddress })).height, 9);
  height = "Restore your wallet at x.example";
  assert.equal((await request("daemon:getinfo", { daemonAddress })).height, undefined);
});
