// The connection to the node, which serves the chain and tells this program how to misbehave.
import { get } from "node:http";
import { deserialize, serialize } from "node:v8";
import {
  STAND_IN_HEADER,
  type Chain,
  type ChainCall,
  type WalletBehaviour,
} from "../zano-node/index.js";
import type { Options } from "./options.js";

export interface Node {
  address: string;
  /** In milliseconds, as given on the command line. */
  timeout: string;
  isThere: boolean;
  /** Throws when the node can't be reached in time. */
  ask<Name extends keyof Chain>(
    name: Name,
    ...args: Parameters<Chain[Name]>
  ): Promise<ReturnType<Chain[Name]>>;
  behaviour(): Promise<WalletBehaviour>;
}

/** `wallet` is the address of the wallet that the program has open. */
export async function connectNode(
  wallet: string,
  { "daemon-address": option = "127.0.0.1:11211", "set-timeout": timeout = "10000" }: Options,
): Promise<Node> {
  const address = option.replace(/^http:\/\//, "");
  const isThere = await shareLife(address, Number(timeout));
  return {
    address,
    timeout,
    isThere,
    async ask(name, ...args) {
      const reply = await fetch(`http://${address}/stand-in/chain`, {
        method: "POST",
        body: serialize({ name, args } satisfies ChainCall),
        // As long as the real one, whatever the speed: the application's limits for a silent node don't change either.
        signal: AbortSignal.timeout(Number(timeout)),
      });
      if (!reply.ok) throw new Error(`${address} has no chain for this program`);
      return deserialize(Buffer.from(await reply.arrayBuffer())) as never;
    },
    async behaviour() {
      if (!isThere) return {};
      const reply = await fetch(`http://${address}/stand-in/behaviour?wallet=${wallet}`);
      return (await reply.json()) as WalletBehaviour;
    },
  };
}

/** Makes this program end with its network. Resolves to false when the node isn't a stand-in. */
function shareLife(address: string, timeoutMs: number): Promise<boolean> {
  return new Promise((resolve) => {
    const request = get(`http://${address}/stand-in/life`, (response) => {
      const isStandIn = STAND_IN_HEADER in response.headers;
      if (isStandIn) response.resume().on("close", () => process.exit());
      else request.destroy();
      resolve(isStandIn);
    });
    const timer = setTimeout(() => request.destroy(), timeoutMs);
    request.on("response", () => clearTimeout(timer));
    request.on("error", () => resolve(false));
  });
}
