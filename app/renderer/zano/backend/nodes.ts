// Which of the nodes that the wallet offers answer, and how fast.
import type { NodeInfoAnswer } from "../../../bridge/records/zano.js";
import { KNOWN_NODES, type KnownNode } from "../constants.js";

const PICK_DEADLINE_MS = 2000;
/** A node that is further behind than this hasn't caught up. */
const HEIGHT_TOLERANCE_BLOCKS = 3;

export interface NodeProbe extends Partial<NodeInfoAnswer> {
  node: KnownNode;
  latencyMs: number;
}

/** Never fails: a node that can't be asked is one that is not `ok`. */
export async function probeNode(node: KnownNode): Promise<NodeProbe> {
  const startedAt = performance.now();
  const answer = await zano.daemonGetinfo({ daemonAddress: node.address }).catch(() => null);
  return { ...answer, node, latencyMs: performance.now() - startedAt };
}

/** The address of the fastest node that has the whole chain, or null when none answers in time. */
export async function pickFastestNode(): Promise<string | null> {
  const deadline = new Promise<null>((resolve) => setTimeout(resolve, PICK_DEADLINE_MS, null));
  const answers = await Promise.all(
    KNOWN_NODES.map((node) => Promise.race([probeNode(node), deadline])),
  );
  const alive = answers.filter((answer) => answer !== null).filter(({ ok }) => ok);
  const heightOf = ({ height }: NodeProbe) => Number(height) || 0;
  const lowest = Math.max(...alive.map(heightOf)) - HEIGHT_TOLERANCE_BLOCKS;
  const [fastest] = alive
    .filter((answer) => heightOf(answer) >= lowest)
    .sort((a, b) => a.latencyMs - b.latencyMs);
  return fastest?.node.address ?? null;
}

/** The next node after this one that answers, in the order of the list and round its end. */
export async function nextCompatibleNode(address: string): Promise<KnownNode | null> {
  const position = KNOWN_NODES.findIndex((node) => node.address === address);
  const candidates = [...KNOWN_NODES.slice(position + 1), ...KNOWN_NODES.slice(0, position + 1)];
  const answers = await Promise.all(
    candidates.filter((node) => node.address !== address).map(probeNode),
  );
  return answers.find(({ ok }) => ok)?.node ?? null;
}
