import { createKnownNodes, SHORT_CHAIN_BLOCKS } from "../../lib/nodes/known-nodes.js";
import { confirmShortChain } from "../../lib/nodes/short-chain.js";
import { readConfiguration, saveConfiguration } from "../../lib/page/configuration.js";
import { KNOWN_NODES } from "../constants.js";
import { state } from "../state.js";
import { getReadHeight } from "./read-height.js";

export const knownNodes = createKnownNodes({
  nodes: KNOWN_NODES,
  ask: (daemonAddress) => zano.daemonGetinfo({ daemonAddress }),
  getReadHeight,
});

/** The nodes that the user wants although they are far behind, each with the wallet that they were asked about. */
const accepted = new Set<string>();
const acceptanceOf = (address: string) => JSON.stringify([state.currentWalletFile, address]);

/** Asks the user first if the node is so far behind that the wallet would lose what it has read. */
export async function confirmNode(address: string, label = address): Promise<boolean> {
  const acceptance = acceptanceOf(address);
  const probe = await knownNodes.probeNode(address);
  if (!knownNodes.isFarBehind(probe)) return true;
  const [nodeHeight, readHeight] = [probe.height ?? 0, getReadHeight()];
  const isWanted = await confirmShortChain({ node: label, nodeHeight, readHeight });
  if (isWanted) accepted.add(acceptance);
  return isWanted;
}

/** How long this node's chain must be for the page's wallet to be opened on it. */
export function minHeightOf(address: string): number {
  if (accepted.has(acceptanceOf(address))) return 0;
  return Math.max(0, getReadHeight() - SHORT_CHAIN_BLOCKS);
}

export const { pickFastestNode, nextCompatibleNode } = knownNodes;

/** Returns the fastest node, or null if the user has chosen one. */
export async function pickAutoNode(): Promise<string | null> {
  const { autoSelectNode, daemonAddress } = await readConfiguration();
  const fastest = autoSelectNode ? await pickFastestNode() : null;
  // The user may have made a choice meanwhile.
  const now = await readConfiguration();
  return now.autoSelectNode && now.daemonAddress === daemonAddress ? fastest : null;
}

/** Returns the fastest node if it has replaced the current one, else null. */
export async function saveFastestNode(): Promise<string | null> {
  const fastest = await pickAutoNode();
  const { daemonAddress } = await readConfiguration();
  if (!fastest || fastest === daemonAddress.trim()) return null;
  await saveConfiguration({ daemonAddress: fastest });
  return fastest;
}
