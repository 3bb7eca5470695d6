// A Zano node with a chain of its own. Besides a real node's API, it gives the wallet programs of its network
// their view of the chain and tells each one how to misbehave.
import { once } from "node:events";
import { createServer, type IncomingMessage, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import { deserialize, serialize } from "node:v8";
import {
  answerRpc,
  readBody,
  sendReply,
  toEpeeJson,
  type Reply,
  type RpcMethods,
} from "../epee-rpc.js";
import type { NodeTrouble, WalletBehaviour } from "./behaviour.js";
import type { Chain } from "./chain.js";
import { describeNode, nodeMethods } from "./methods.js";

export * from "./chain.js";
export { ALIAS_REWARD, MINIMUM_FEE, NO_ASSET } from "./methods.js";
export type * from "./behaviour.js";

export interface ChainCall {
  name: keyof Chain;
  args: unknown[];
}

/** Marks the replies that only this stand-in gives. */
export const STAND_IN_HEADER = "x-stand-in";

export async function startZanoNode({ chain, hardForks }: { chain: Chain; hardForks: number }) {
  const behaviours = new Map<string, WalletBehaviour>();
  const methods = nodeMethods(chain, hardForks);
  let trouble: NodeTrouble | undefined;
  let lies: RpcMethods = {};

  const json = (value: unknown): Reply => ({
    status: 200,
    type: "application/json",
    text: toEpeeJson(value),
  });
  const routes: Record<string, (body: Buffer) => Reply | Promise<Reply>> = {
    "/getinfo": () => json(describeNode(chain, hardForks)),
    "/getheight": () => json({ height: chain.height(), status: "OK" }),
    "/json_rpc": (body) =>
      typeof trouble === "object"
        ? json({ id: 0, jsonrpc: "2.0", error: { code: -9, message: trouble.says } })
        : answerRpc(body.toString(), { ...methods, ...lies }),
  };

  async function serveWalletProgram(url: URL, request: IncomingMessage, response: ServerResponse) {
    response.setHeader(STAND_IN_HEADER, "zano-node");
    // Stays open as long as this network exists, so that no wallet program outlives it.
    if (url.pathname === "/stand-in/life") return void response.flushHeaders();
    if (url.pathname === "/stand-in/behaviour") {
      const behaviour = behaviours.get(url.searchParams.get("wallet")!) ?? {};
      const isRefused = trouble === "refuses-programs";
      const nodeSays = typeof trouble === "object" ? trouble.says : undefined;
      return void response.end(JSON.stringify({ ...behaviour, isRefused, nodeSays }));
    }
    const { name, args } = deserialize(await readBody(request)) as ChainCall;
    const result = (chain[name] as (...args: unknown[]) => unknown)(...args);
    if (trouble === "loses-replies" && name === "submit") return void request.socket.destroy();
    response.end(serialize(result));
  }

  async function serve(request: IncomingMessage, response: ServerResponse) {
    const url = new URL(request.url!, "http://node");
    const isControl = /^\/stand-in\/(life|behaviour)$/.test(url.pathname);
    if (trouble === "down" && !isControl) return void request.socket.destroy();
    if (trouble === "silent" && !isControl) return;
    if (url.pathname.startsWith("/stand-in/")) return serveWalletProgram(url, request, response);
    const route = Object.hasOwn(routes, url.pathname) ? routes[url.pathname] : undefined;
    const unknown = { status: 404, type: "text/plain", text: "" };
    sendReply(response, route ? await route(await readBody(request)) : unknown);
  }

  const server = createServer((request, response) => {
    // A client that disconnects in the middle of its request is no error.
    serve(request, response).catch(() => response.destroy());
  });
  server.listen(0, "127.0.0.1");
  await once(server, "listening");

  return {
    /** In the form of the application's settings. */
    address: `127.0.0.1:${(server.address() as AddressInfo).port}`,
    setBehaviour: (wallet: string, behaviour: WalletBehaviour) =>
      void behaviours.set(wallet, behaviour),
    setTrouble(next?: NodeTrouble) {
      trouble = next;
    },
    /** What the node answers instead of the truth from now on, by method. */
    setLies(next: RpcMethods) {
      lies = next;
    },
    async stop() {
      const closed = once(server, "close");
      server.close();
      server.closeAllConnections();
      await closed;
    },
  };
}
