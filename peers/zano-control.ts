// Tells the wallet programs of a simulated Zano network how to misbehave. They reach it directly, whatever lies between
// them and their node.
import { get } from "node:http";
import { deserialize, serialize } from "node:v8";
import { serve } from "./serve.js";
import type { AssetDescriptor, WalletBehaviour } from "./zano-node/index.js";

type Assets = Record<string, AssetDescriptor>;

/** `listedAssets` are those on the list that wallet programs fetch from the Internet. */
export function startControl(listedAssets: Assets) {
  const behaviours = new Map<string, WalletBehaviour>();
  return serve({
    async answer(request, response) {
      const path = request.url!.slice(1);
      // Stays open as long as this network exists, so that no wallet program outlives it.
      if (path === "life") response.flushHeaders();
      else response.end(serialize(path === "assets" ? listedAssets : (behaviours.get(path) ?? {})));
    },
    setBehaviour: (wallet: string, behaviour: WalletBehaviour) =>
      void behaviours.set(wallet, behaviour),
  });
}

export interface Control {
  behaviour(): Promise<WalletBehaviour>;
  listedAssets(): Promise<Assets>;
}

/** Makes this program end with its network. `url` is undefined for a program without one, which behaves well. */
export async function joinControl(wallet: string, url?: string): Promise<Control> {
  async function ask<Answer>(path: string): Promise<Answer> {
    if (!url) return {} as Answer;
    const reply = await fetch(`${url}/${path}`);
    return deserialize(Buffer.from(await reply.arrayBuffer())) as Answer;
  }
  if (url) await shareLife(url);
  return { behaviour: () => ask(wallet), listedAssets: () => ask("assets") };
}

function shareLife(url: string): Promise<void> {
  return new Promise((resolve, reject) => {
    get(`${url}/life`, (response) => {
      response.resume().on("close", () => process.exit());
      resolve();
    }).on("error", reject);
  });
}
