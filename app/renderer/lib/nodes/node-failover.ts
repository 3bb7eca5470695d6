// Finds another node for a wallet program whose node is gone.
import { isOwnNode, type NodeSettings } from "../../../contract/own-node.js";
import type { KnownNodes } from "./known-nodes.js";

interface NodeFailoverOptions {
  knownNodes: KnownNodes;
  /** Earlier attempts have failed, too. Only then is a node replaced that the user has picked from the list. */
  isLasting: boolean;
  readSettings: () => Promise<NodeSettings>;
  saveNode: (daemonAddress: string) => Promise<unknown>;
  tell: (line: string) => void;
  /** The running program's node, if that may differ from the configured one. */
  getUsedNode?: () => string | undefined;
}

/**
 * Sets another node if the configured one doesn't respond. Returns whether a program that is started
 * now gets a different node than before, and one that responds. Never throws.
 */
export async function replaceSilentNode(options: NodeFailoverOptions): Promise<boolean> {
  const { knownNodes, isLasting, readSettings, saveNode, tell, getUsedNode } = options;
  try {
    const settings = await readSettings();
    const { daemonAddress, autoSelectNode } = settings;
    const current = daemonAddress.trim();
    if ((await knownNodes.probeNode(current)).ok) return current !== (getUsedNode?.() ?? current);
    const listed = knownNodes.nodes.map(({ address }) => address);
    if (isOwnNode(listed, settings) || !(autoSelectNode || isLasting)) return false;
    const other = await findOtherNode(knownNodes, current, autoSelectNode);
    if (!other) return false;
    // The user may have made a choice meanwhile.
    const now = await readSettings();
    if (now.daemonAddress !== daemonAddress || now.autoSelectNode !== autoSelectNode) return false;
    await saveNode(other);
    tell(`Node ${current || "(none)"} is unreachable — switching to ${other}.`);
    return true;
  } catch {
    // The next attempt uses the same node, and may fail too.
    return false;
  }
}

async function findOtherNode(
  { pickFastestNode, nextCompatibleNode }: KnownNodes,
  current: string,
  mayPick: boolean,
): Promise<string | null> {
  const fastest = mayPick ? await pickFastestNode() : null;
  if (fastest && fastest !== current) return fastest;
  return (await nextCompatibleNode(current))?.address ?? null;
}
