// A public endpoint in front of the node, with the problems that public endpoints have.
import { once } from "node:events";
import { createServer, type IncomingMessage, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import { json } from "node:stream/consumers";
import { setTimeout as delay } from "node:timers/promises";
import { fail } from "../http-failure.js";
import type { BroadcastBehaviour, EndpointBehaviour, Failure } from "./behaviour.js";
import { NodeError, type Rpc } from "./node.js";
import { createStuckNode, hashOf } from "./stuck-node.js";

interface Call {
  id: number;
  method: string;
  params?: unknown[];
}

const BROADCAST = "eth_sendRawTransaction";
/** The methods that a public endpoint offers. */
const PUBLIC_METHOD = /^(eth|net|web3)_/;
const SERVER_ERROR = -32000;
const NO_SUCH_METHOD = -32601;
const KEPT_STATES = 128;

export async function startEndpoint(rpc: Rpc, port = 0) {
  /** May be changed at any time. */
  const behaviour: EndpointBehaviour = {};
  const requests: Record<string, number> = {};
  const received: { hash: string; signed: string }[] = [];
  const askStuckNode = createStuckNode(rpc);

  async function answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const call = (await json(request)) as Call;
    const { id, method, params = [] } = call;
    requests[method] = (requests[method] ?? 0) + 1;
    if (method === BROADCAST) {
      const signed = params[0] as string;
      received.push({ hash: hashOf(signed), signed });
    }
    if (behaviour.answerAfterMs) await delay(behaviour.answerAfterMs);
    const failure = behaviour.fails ?? behaviour.failing?.[method];
    if (failure) return failCall(response, id, failure);
    if (method === BROADCAST && behaviour.broadcast)
      return broadcast(response, call, behaviour.broadcast);
    if (method === "eth_chainId" && behaviour.chainId)
      return reply(response, id, { result: `0x${behaviour.chainId.toString(16)}` });
    const outcome = await ask(method, params);
    const lie = behaviour.lies?.[method];
    if (lie && "result" in outcome) outcome.result = lie(outcome.result, params);
    reply(response, id, outcome);
  }

  async function ask(method: string, params: unknown[]): Promise<Outcome> {
    if (!PUBLIC_METHOD.test(method) || method === "eth_sendTransaction")
      return { error: { code: NO_SUCH_METHOD, message: `the method ${method} does not exist` } };
    const { stuckAt } = behaviour;
    if (method === "eth_getTransactionCount" && (await isStateGone(params[1])))
      return { error: { code: SERVER_ERROR, message: "missing trie node" } };
    if (method === "eth_getTransactionReceipt" && (await isReceiptGone(params[0])))
      return { result: null };
    try {
      const isStuck = stuckAt !== undefined;
      const asking = isStuck ? askStuckNode(stuckAt, method, params) : rpc(method, ...params);
      return { result: await asking };
    } catch (error) {
      if (error instanceof NodeError) return { error: error.answer };
      throw error;
    }
  }

  /** Most nodes keep accounts as they were only for the last blocks. */
  async function isStateGone(block: unknown): Promise<boolean> {
    if (!String(block).startsWith("0x")) return false;
    return Number(await rpc("eth_blockNumber")) - Number(block) >= KEPT_STATES;
  }

  /** Such an endpoint still shows the transaction, with its block. */
  async function isReceiptGone(hash: unknown): Promise<boolean> {
    const { keptReceipts } = behaviour;
    if (keptReceipts === undefined) return false;
    const receipt = await rpc<{ blockNumber: string } | null>("eth_getTransactionReceipt", hash);
    const height = Number(await rpc("eth_blockNumber"));
    return receipt !== null && height - Number(receipt.blockNumber) >= keptReceipts;
  }

  async function broadcast(
    response: ServerResponse,
    { id, method, params = [] }: Call,
    { takes, then }: BroadcastBehaviour,
  ): Promise<void> {
    const outcome = takes ? await ask(method, params) : { result: hashOf(params[0] as string) };
    if (then === "answer") reply(response, id, outcome);
    else if (typeof then === "object" && "result" in then) reply(response, id, then);
    else failCall(response, id, then);
  }

  const server = createServer((request, response) => {
    // After `close`, a request on a connection that was kept alive would be reset instead of refused.
    response.shouldKeepAlive = false;
    // The client may have disconnected, and the node may have been stopped.
    answer(request, response).catch(() => response.destroy());
  });
  const listen = async (at: number) => {
    server.listen(at, "127.0.0.1");
    await once(server, "listening");
    return (server.address() as AddressInfo).port;
  };
  const usedPort = await listen(port);
  const close = async () => {
    if (!server.listening) return;
    const closed = once(server, "close");
    server.close().closeAllConnections();
    await closed;
  };

  return {
    url: `http://127.0.0.1:${usedPort}`,
    behaviour,
    /** How often each method was called. */
    requests,
    /** The signed payments that arrived here, whatever happened to them. */
    received,
    /** Refuses every connection from now on. */
    close,
    /** Listens on the same port again. */
    reopen: () => listen(usedPort),
  };
}

type Outcome = { result: unknown } | { error: NodeError["answer"] };

function reply(response: ServerResponse, id: number, outcome: Outcome): void {
  response.setHeader("Content-Type", "application/json");
  response.end(JSON.stringify({ jsonrpc: "2.0", id, ...outcome }));
}

function failCall(response: ServerResponse, id: number, failure: Failure): void {
  if (typeof failure === "string" || !("error" in failure)) return fail(response, failure);
  const { error: message, code = SERVER_ERROR, data } = failure;
  reply(response, id, { error: { code, message, data } });
}
