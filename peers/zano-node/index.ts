// A Zano node with a chain of its own.
import { once } from "node:events";
import { createServer, type IncomingMessage, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import {
  answerRpc,
  readBody,
  sendReply,
  toEpeeJson,
  type Reply,
  type RpcMethods,
} from "../epee-rpc.js";
import type { NodeTrouble } from "./behaviour.js";
import type { Chain } from "./chain.js";
import { describeNode, nodeMethods } from "./methods.js";
import { walletRequests } from "./wallet-requests.js";

export * from "./chain.js";
export { ALIAS_REWARD, MINIMUM_FEE, NO_ASSET } from "./methods.js";
export { unpackBlock } from "./wallet-requests.js";
export type * from "./behaviour.js";

export async function startZanoNode({ chain, hardForks }: { chain: Chain; hardForks: number }) {
  let trouble: NodeTrouble | undefined;
  let lies: RpcMethods = {};
  const opinion = () => (typeof trouble === "object" ? trouble : {});
  const ownChain: Chain = {
    ...chain,
    height: () => Math.min(chain.height(), opinion().endsAt ?? Infinity),
  };
  const methods = nodeMethods(ownChain, hardForks);

  const json = (value: unknown): Reply => ({
    status: 200,
    type: "application/json",
    body: toEpeeJson(value),
  });
  const routes: Record<string, (body: Buffer) => Reply | Promise<Reply>> = {
    "/getinfo": () => json(describeNode(ownChain, hardForks)),
    "/getheight": () => json({ height: ownChain.height(), status: "OK" }),
    "/json_rpc"(body) {
      const { says } = opinion();
      return says === undefined
        ? answerRpc(body.toString(), { ...methods, ...lies })
        : json({ id: 0, jsonrpc: "2.0", error: { code: -9, message: says } });
    },
    ...walletRequests(ownChain, {
      hardForks,
      refusals: () => ({
        says: opinion().says,
        refusesPrograms: trouble === "refuses-programs",
      }),
    }),
  };

  async function serve(request: IncomingMessage, response: ServerResponse) {
    const path = new URL(request.url!, "http://node").pathname;
    if (trouble === "down") return void request.socket.destroy();
    if (trouble === "silent") return;
    const route = Object.hasOwn(routes, path) ? routes[path] : undefined;
    const unknown = { status: 404, type: "text/plain", body: "" };
    const reply = route ? await route(await readBody(request)) : unknown;
    if (trouble === "loses-replies" && path === "/sendrawtransaction") {
      return void request.socket.destroy();
    }
    const breaksOff = trouble === "stalls" && path === "/getblocks.bin";
    if (breaksOff) trouble = "silent";
    sendReply(response, reply, { breaksOff });
  }

  const server = createServer({ requestTimeout: 0 }, (request, response) => {
    // A client that disconnects in the middle of its request is no error.
    serve(request, response).catch(() => response.destroy());
  });
  // Wallet programs keep their connection.
  server.keepAliveTimeout = 0;
  server.listen(0, "127.0.0.1");
  await once(server, "listening");

  return {
    /** In the form of the application's settings. */
    address: `127.0.0.1:${(server.address() as AddressInfo).port}`,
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
