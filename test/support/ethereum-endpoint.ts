// An Ethereum endpoint without a node behind it, which replies as a test says.
import type { TestContext } from "node:test";
import type { Failure } from "../../peers/ethereum/behaviour.js";
import { startEndpoint } from "../../peers/ethereum/endpoint.js";

export type Reply = { result: unknown } | Failure;

/** The replies by method. Unless told otherwise, it serves the main network. */
export type Script = Record<string, Reply>;

export async function startScriptedEndpoint(t: TestContext, script: Script) {
  const replies = Object.entries({ eth_chainId: { result: "0x1" }, ...script });
  const results = new Map<string, unknown>();
  const failing: Record<string, Failure> = {};
  for (const [method, reply] of replies) {
    if (typeof reply === "object" && "result" in reply) results.set(method, reply.result);
    else failing[method] = reply;
  }
  const endpoint = await startEndpoint(<T>(method: string) =>
    Promise.resolve(results.get(method) as T),
  );
  t.after(endpoint.close);
  endpoint.behaviour.failing = failing;
  const { requests, behaviour } = endpoint;
  /** The path holds an access token, which must never be revealed. */
  return {
    url: `${endpoint.url}/v2/SECRET`,
    host: new URL(endpoint.url).host,
    requests,
    behaviour,
  };
}
