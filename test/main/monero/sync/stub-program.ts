// A wallet program that replies as a test wants, with a node and the link to it, and a clock of its own.
import { spawn } from "node:child_process";
import { createServer, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import type { TestContext } from "node:test";
import { setTimeout as sleep } from "node:timers/promises";
import { noteProgram, type Program } from "../../../../app/main/monero/running-program.js";
import { NO_LIVE_SCAN, setMoneroState } from "../../../../app/main/monero/state.js";
import { createWalletWatch } from "../../../../app/main/monero/sync/wallet-watch.js";

type Answer = (method: string, response: ServerResponse) => void;

async function serve(t: TestContext, answer: Answer): Promise<string> {
  const server = createServer((request, response) => {
    let body = "";
    request.setEncoding("utf8").on("data", (chunk: string) => (body += chunk));
    request.on("end", () => answer((JSON.parse(body) as { method: string }).method, response));
  }).listen(0, "127.0.0.1");
  await new Promise((resolve) => server.once("listening", resolve));
  t.after(() => {
    server.close();
    server.closeAllConnections();
  });
  return `127.0.0.1:${(server.address() as AddressInfo).port}`;
}

const reply = (response: ServerResponse, result: object) =>
  response.end(JSON.stringify({ jsonrpc: "2.0", id: "0", result }));

let instances = 100;

export async function createStub(t: TestContext) {
  const stub = {
    /** The wallet's height; "reading" leaves calls without a reply. */
    wallet: 1000 as number | "reading",
    /** Whether a refresh makes it read the new blocks. */
    reads: false,
    /** The node's height; null closes the connection. */
    node: 1000 as number | null,
    /** What else the node says about its chain. */
    nodeInfo: {},
    /** The height up to which the program has fetched blocks. */
    fetched: null as number | null,
    calls: [] as string[],
    /** Calls that the program has accepted but not answered. */
    held: new Set<ServerResponse>(),
  };
  const walletAddress = await serve(t, (method, response) => {
    stub.calls.push(method);
    if (method === "refresh" && stub.reads) stub.wallet = stub.node!;
    if (stub.wallet === "reading") stub.held.add(response);
    else reply(response, { height: stub.wallet });
  });
  const address = await serve(t, (method, response) => {
    stub.calls.push(method);
    if (stub.node === null) response.destroy();
    else reply(response, { height: stub.node, ...stub.nodeInfo });
  });
  const child = spawn("sleep", ["600"]);
  t.after(() => child.kill());

  const program = {
    instance: ++instances,
    child,
    rpcUrl: `http://${walletAddress}/json_rpc`,
    login: { user: "", password: "" },
    isListening: async () => true,
    isReady: true,
    link: {
      address,
      readHeight: () => stub.fetched,
      cut() {
        stub.calls.push("cut");
        // The last blocks that it fetched are lost.
        stub.wallet = stub.fetched! - 1000;
        stub.fetched = null;
      },
      join() {
        stub.calls.push("join");
        stub.fetched = stub.wallet as number;
        stub.wallet = "reading";
      },
    },
  } as unknown as Program;
  noteProgram(program);
  setMoneroState({ status: "running", daemonHeight: null, scanPct: null, ...NO_LIVE_SCAN });

  return Object.assign(stub, { program });
}

/** The stub with an open wallet. Time passes only when the test says so. */
export async function watchStub(t: TestContext, furthestBefore?: number) {
  const stub = await createStub(t);
  const now = performance.now.bind(performance);
  let skippedMs = 0;
  t.mock.method(performance, "now", () => now() + skippedMs);
  t.mock.timers.enable({ apis: ["setTimeout", "Date"], now: Date.now() });
  const watch = createWalletWatch(stub.program, furthestBefore);
  t.after(() => watch.end());

  function skip(ms: number): void {
    skippedMs += ms;
    t.mock.timers.tick(ms);
  }

  return Object.assign(stub, {
    elapsedMs: () => skippedMs,
    /** Has the watch ask the wallet once, three seconds after the last time. */
    async beat(): Promise<void> {
      skip(3000);
      let isDone = false;
      const done = watch.tick().then(() => (isDone = true));
      while (!isDone) {
        await sleep(2);
        // The watch gives up on a held call after four seconds.
        if (!stub.held.size) continue;
        stub.held.clear();
        skip(4000);
      }
      await done;
    },
  });
}
