// A public node in front of the real one, with the problems that public nodes have.
import { once } from "node:events";
import { createServer, type IncomingMessage, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import { buffer } from "node:stream/consumers";
import { setTimeout as delay } from "node:timers/promises";
import { fail } from "../http-failure.js";
import type { NodeBehaviour } from "./behaviour.js";
import { keepFirstBlocks } from "./block-reply.js";
import { forkBlocks, forkVersion } from "./hard-fork.js";

const BLOCKS = "/getblocks.bin";
const PAYMENT = "/sendrawtransaction";

interface Nodes {
  /** The address of the private chain's node. */
  own: string;
  other: () => Promise<string>;
}

export async function startEndpoint({ own, other }: Nodes) {
  const behaviour: NodeBehaviour = {};
  const requests: Record<string, number> = {};

  async function answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const path = request.url!;
    const body = await buffer(request);
    const kind = path === "/json_rpc" ? readMethod(body) : path;
    requests[kind] = (requests[kind] ?? 0) + 1;
    await delay(behaviour.delaysMs?.[kind] ?? 0);
    const failure = behaviour.fails ?? behaviour.failing?.[kind];
    if (failure) return fail(response, failure);
    const { takes, then } = (path === PAYMENT && behaviour.payments) || {
      takes: true,
      then: "answer" as const,
    };
    const node = behaviour.servesOtherChain ? await other() : (behaviour.servesChainOf ?? own);
    const reply = takes ? await pass(node, request, body) : { status: 200, content: OK };
    if (then !== "answer") return fail(response, then);
    const { blocksPerReply, claimsHeight, forksAt } = behaviour;
    if (claimsHeight && kind === "get_info") {
      const info = JSON.parse(reply.content.toString()) as { result: object };
      Object.assign(info.result, { target_height: claimsHeight });
      reply.content = Buffer.from(JSON.stringify(info));
    }
    if (forksAt && path === BLOCKS) forkBlocks(reply.content, forksAt);
    if (forksAt && kind === "hard_fork_info") reply.content = forkVersion(reply.content);
    const isCut = path === BLOCKS && blocksPerReply;
    response
      .writeHead(reply.status)
      .end(isCut ? keepFirstBlocks(reply.content, blocksPerReply) : reply.content);
  }

  const server = createServer((request, response) => {
    // The client may have disconnected, and the node may have been stopped.
    answer(request, response).catch(() => response.destroy());
  });
  // A wallet program keeps its connection open for minutes.
  server.keepAliveTimeout = 0;
  const listen = async (at: number) => {
    if (!server.listening) await once(server.listen(at, "127.0.0.1"), "listening");
    return (server.address() as AddressInfo).port;
  };
  const port = await listen(0);

  return {
    address: `127.0.0.1:${port}`,
    /** Its entries may be changed at any time. */
    get behaviour() {
      return behaviour;
    },
    /** How often each path, or method of a JSON-RPC call, was asked for. */
    requests,
    /** Closes every connection and refuses new ones from now on. */
    async close(): Promise<void> {
      if (!server.listening) return;
      const closed = once(server, "close");
      server.close().closeAllConnections();
      await closed;
    },
    /** Listens on the same port again. */
    reopen: () => listen(port),
  };
}

const OK = Buffer.from(JSON.stringify({ status: "OK" }));

function readMethod(body: Buffer): string {
  try {
    return (JSON.parse(body.toString()) as { method: string }).method;
  } catch {
    return "";
  }
}

async function pass(node: string, { method, url }: IncomingMessage, content: Buffer) {
  const body = method === "POST" ? new Uint8Array(content) : undefined;
  const reply = await fetch(`http://${node}${url}`, { method, body });
  return { status: reply.status, content: Buffer.from(await reply.arrayBuffer()) };
}
