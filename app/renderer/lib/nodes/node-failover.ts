// Finds another node for a wallet program whose node is gone.
import type { KnownNodes } from "./known-nodes.js";

interface NodeFailoverOptions {
  knownNodes: KnownNodes;
  readSettings: () => Promise<{ daemonAddress: string; autoSelectNode: boolean }>;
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
  const { knownNodes, readSettings, saveNode, tell, getUsedNode } = options;
  try {
    const { daemonAddress, autoSelectNode } = await readSettings();
    const current = daemonAddress.trim();
    if ((await knownNodes.probeNode(current)).ok) return current !== (getUsedNode?.() ?? current);
    const other = await findOtherNode(knownNodes, current, autoSelectNode);
    if (!other) return false;
    // The user may have chosen one meanwhile.
    if ((await readSettings()).daemonAddress !== daemonAddress) return false;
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
