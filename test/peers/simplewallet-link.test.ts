// What the wallet program does when something stands between it and its node.
import assert from "node:assert/strict";
import { once } from "node:events";
import { createServer, request as httpRequest, type IncomingMessage } from "node:http";
import type { AddressInfo } from "node:net";
import path from "node:path";
import { after, describe, it, type TestContext } from "node:test";
import { setTimeout as sleep } from "node:timers/promises";
import { writeEpee } from "../../peers/epee-binary.js";
import { readBody } from "../../peers/epee-rpc.js";
import { startZanoNetwork } from "../../peers/zano-network.js";
import { makeFolder, run, serve } from "./program.js";

const BUSY = writeEpee({ status: Buffer.from("BUSY") });
/** Wallets begin here, when they were created. */
const FIRST_HEIGHT = 1000;
const NEW_BLOCKS = 2000;

interface Wallet {
  current_height: number;
}

/** A link that passes everything on, until it is told to say something itself. */
async function startLink(node: string) {
  const link = {
    says: undefined as "busy" | "error" | undefined,
    asked: [] as string[],
    connections: 0,
  };
  const server = createServer((request, response) => {
    async function answer() {
      const body = await readBody(request);
      assert.equal(request.method, "GET");
      link.asked.push(/"method": "(\w+)"/.exec(body.toString())?.[1] ?? request.url!);
      if (link.says === "error") return response.writeHead(503).end();
      if (link.says === "busy" && request.url!.endsWith("s.bin")) return response.end(BUSY);
      const passed = httpRequest(`http://${node}${request.url}`, { headers: request.headers });
      passed.end(body);
      const [reply] = (await once(passed, "response")) as [IncomingMessage];
      response.writeHead(reply.statusCode!, reply.headers).end(await readBody(reply));
    }
    answer().catch(() => response.destroy());
  });
  server.on("connection", () => link.connections++).keepAliveTimeout = 0;
  await once(server.listen(0, "127.0.0.1"), "listening");
  const { port } = server.address() as AddressInfo;
  const close = () => {
    server.close();
    server.closeAllConnections();
  };
  return { link, address: `127.0.0.1:${port}`, close };
}

const speed = 50;
const network = await startZanoNetwork({ speed });
const { folder, remove } = makeFolder(network);
after(async () => {
  await network.stop();
  remove();
});
let wallets = 0;

/** A wallet that has `NEW_BLOCKS` to read, and takes two seconds for them. */
async function prepare(t: TestContext) {
  const own = await startZanoNetwork({ speed });
  const { link, address, close } = await startLink(own.nodeAddress);
  t.after(async () => {
    close();
    await own.stop();
  });
  const file = path.join(folder, "wallets", `${wallets++}.zan`);
  const wallet = own.createWallet(file, "Passw0rd!");
  for (let coin = 0; coin < 2; coin++) own.fund(wallet.address, 10n ** 12n);
  own.mine(NEW_BLOCKS);
  own.misbehave(wallet.address, { scanMs: 2000 });
  const open = (options?: string[]) =>
    serve({ ...own, nodeAddress: address }, folder, wallet, options);
  return { own, link, address, wallet, open };
}
type Server = Awaited<ReturnType<typeof serve>>;
const readHeight = async (server: Server) =>
  (await server.call<Wallet>("get_wallet_info")).current_height;

async function untilAsked({ asked }: { asked: string[] }, times: number): Promise<void> {
  while (asked.length < times) await sleep(5);
}

describe("a wallet program behind a link", { concurrency: 4 }, () => {
  it("asks in the order of the real one, on one connection", async (t) => {
    const { own, link, wallet, open } = await prepare(t);
    own.misbehave(wallet.address);
    const server = await open();
    assert.deepEqual([link.connections, link.asked], [1, []]);
    await server.synced();
    const inOrder = link.asked.filter((name, index) => name !== link.asked[index - 1]);
    assert.deepEqual(inOrder.slice(0, 6), [
      "get_est_height_from_date",
      "/getblocks.bin",
      "get_blocks_details",
      "/getblocks.bin",
      "get_current_core_tx_expiration_median",
      "/get_tx_pool.bin",
    ]);
    assert.equal(link.connections, 1);
  });

  it("answers and pays in the middle of a scan once the link says BUSY, and goes on from there", async (t) => {
    const { own, link, wallet, open } = await prepare(t);
    const server = await open();
    await untilAsked(link, 8);
    await assert.rejects(server.call("getaddress", {}, 100), { name: "AbortError" });
    link.says = "busy";
    const height = await readHeight(server);
    assert.ok(height > FIRST_HEIGHT && height < FIRST_HEIGHT + NEW_BLOCKS - 1, String(height));
    assert.equal(await readHeight(server), height);

    const destinations = [{ address: wallet.address, amount: 1 }];
    const pay = () => server.call("transfer", { destinations, fee: 10 ** 10 });
    assert.ok((await pay()).tx_hash);
    link.asked.length = 0;
    own.troubleNode("loses-replies");
    await assert.rejects(pay, /no connection to daemon/);
    assert.equal(link.asked.filter((name) => name === "/sendrawtransaction").length, 3);
    own.troubleNode();
    link.says = undefined;
    await server.synced();
  });

  it("has saved all it has read after BUSY and the terminate signal, and nothing after a kill", async (t) => {
    for (const signal of ["SIGKILL", "SIGTERM"] as const) {
      const { link, open } = await prepare(t);
      const first = await open();
      await untilAsked(link, 8);
      link.says = "busy";
      const height = await readHeight(first);
      first.child.kill(signal);
      await first.ended;
      const second = await open();
      assert.equal(await readHeight(second), signal === "SIGTERM" ? height : 0);
      second.child.kill("SIGKILL");
    }
  });

  it("tries twelve times after an error, and is deaf meanwhile", async (t) => {
    const { own, link, wallet, open } = await prepare(t);
    own.misbehave(wallet.address);
    const server = await open();
    await server.synced();
    link.says = "error";
    await sleep(50);
    link.asked.length = 0;
    const started = performance.now();
    await untilAsked(link, 13);
    assert.ok(performance.now() - started >= 9000 / speed);
    assert.equal(await readHeight(server), own.height() - 1);
  });

  it("waits for a node that falls silent in the middle of a reply as long as it was told to", async (t) => {
    const { own, link, wallet, open } = await prepare(t);
    own.misbehave(wallet.address);
    const server = await open(["--set-timeout=200"]);
    await server.synced();
    own.troubleNode("stalls");
    link.asked.length = 0;
    const started = performance.now();
    await untilAsked(link, 12);
    const ms = performance.now() - started;
    assert.ok(ms >= 11 * 200 && ms < 10_000, `after ${ms} ms`);
    own.troubleNode();
    own.mine();
    await server.synced();
  });

  it("saves the part that it has read over the whole history when a full rescan meets BUSY", async (t) => {
    const { own, link, address, wallet, open } = await prepare(t);
    own.misbehave(wallet.address);
    const first = await open();
    await first.synced();
    first.child.kill();
    await first.ended;
    own.misbehave(wallet.address, { scanMs: 2000 });
    link.asked.length = 0;
    const options = [`--wallet-file=${wallet.file}`, `--daemon-address=${address}`];
    const args = [...options, "--resync-and-exit"];
    const rescan = run(own, folder, args, `${wallet.password}\n`);
    await untilAsked(link, 8);
    link.says = "busy";
    assert.match((await rescan.ended).stdout, /resync wasn't successfull/);
    const second = await open();
    const height = await readHeight(second);
    assert.ok(height > FIRST_HEIGHT && height < own.height() - 1, String(height));
    second.child.kill("SIGKILL");
  });

  it("drops blocks on a node that is more than ten behind, and everything on one that refuses it", async (t) => {
    const { own, link, wallet, open } = await prepare(t);
    own.misbehave(wallet.address);
    const server = await open();
    await server.synced();
    const newest = own.height() - 1;
    const heightOn = async (trouble: Parameters<typeof own.troubleNode>[0]) => {
      own.troubleNode(trouble);
      // Two whole passes.
      await untilAsked(link, link.asked.length + 6);
      return readHeight(server);
    };
    assert.equal(await heightOn({ endsAt: own.height() - 10 }), newest);
    assert.equal(await heightOn({ endsAt: own.height() - 150 }), newest - 150);
    assert.equal(await heightOn("refuses-programs"), 0);
  });
});
