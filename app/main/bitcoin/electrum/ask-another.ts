// Asks other servers than the one that the wallet is connected to, since a single server can claim anything.
import type { ServerAddress } from "../../../contract/records/configuration.js";
import type { ElectrumClient } from "./client.js";
import { type VisitOptions, visitServer } from "./visit.js";

/** Makes requests to one server. Returns undefined if none answers. */
export type AskAnother = <T>(ask: (server: ElectrumClient) => Promise<T>) => Promise<T | undefined>;

export function createAskAnother(
  servers: readonly ServerAddress[],
  { mayAsk, ...options }: VisitOptions & { mayAsk: (server: ServerAddress) => boolean },
): AskAnother {
  /** The server that answered last is asked first. */
  const inOrder = [...servers];
  return async (ask) => {
    for (const server of [...inOrder]) {
      if (!mayAsk(server)) continue;
      try {
        return await visitServer(server, ask, options);
      } catch {
        inOrder.splice(inOrder.indexOf(server), 1);
        inOrder.push(server);
      }
    }
    return undefined;
  };
}
