import { createKnownNodes } from "../../lib/nodes/known-nodes.js";
import { confirmShortChain } from "../../lib/nodes/short-chain.js";
import { KNOWN_NODES } from "../constants.js";
import { getReadHeight } from "./read-height.js";

export const knownNodes = createKnownNodes({
  nodes: KNOWN_NODES,
  ask: (daemonAddress) => zano.daemonGetinfo({ daemonAddress }),
  getReadHeight,
});

/** Asks the user first if the node is so far behind that the wallet would lose what it has read. */
export async function confirmNode(address: string, label = address): Promise<boolean> {
  const probe = await knownNodes.probeNode(address);
  if (!knownNodes.isFarBehind(probe)) return true;
  const [nodeHeight, readHeight] = [probe.height ?? 0, getReadHeight()];
  return confirmShortChain({ node: label, nodeHeight, readHeight });
}

export const { pickFastestNode, nextCompatibleNode } = knownNodes;
