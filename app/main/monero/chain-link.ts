// The link between Monero's wallet program and its node.
import { createNodeLink, type LinkManners, type NodeLink } from "../wallet-program/node-link.js";
import { createNodeRoute } from "./node-route.js";

const MANNERS: LinkManners = {
  blocksPath: "/getblocks.bin",
  // A new or restored wallet first fetches the list of all blocks before its own, which takes a while, too.
  readingPaths: ["/getblocks.bin", "/gethashes.bin"],
  livenessPath: "/get_height",
  putOff: () => ({ status: 503 }),
  // The program sends a request in two parts, the second only once the first is acknowledged. Operating systems delay that by
  // 40 ms, except on a new connection.
  keepsConnection: false,
};

/** Takes a node's address as the user enters it. */
export function createChainLink(
  daemonAddress: string,
  options?: { silenceMs?: number },
): Promise<NodeLink> {
  return createNodeLink(createNodeRoute(daemonAddress), MANNERS, options);
}
