// The nodes that a wallet offers: tests them, and picks the one to use.

const PICK_DEADLINE_MS = 2000;
/** A node that is further behind than this hasn't caught up. */
const HEIGHT_TOLERANCE_BLOCKS = 3;
/**
 * A node that lacks more blocks than this of what the wallet has read is on another chain, or has just
 * started to sync.
 */
export const SHORT_CHAIN_BLOCKS = 100;

export interface KnownNode {
  label: string;
  /** Host and port. */
  address: string;
  /** A lower-case country code, or "globe" for a node in several regions. */
  flag?: string;
  /** The name of the country or region. */
  country?: string;
}

export interface NodeAnswer {
  ok: boolean;
  height?: number;
  /** The node follows a chain that its network has left. */
  outdated?: boolean;
  /** Set if the latency isn't simply the duration of the request. */
  latencyMs?: number;
}

export type NodeProbe = NodeAnswer & { latencyMs: number };

interface KnownNodesOptions {
  /** In the order in which the wallet falls back from one to the next. */
  nodes: readonly KnownNode[];
  ask: (address: string) => Promise<NodeAnswer>;
  /** How far the wallet has read the chain, or 0. */
  getReadHeight?: () => number;
  /** How long the pick still waits for other nodes after the first answer; by default until its deadline. */
  settleMs?: number;
}

export type KnownNodes = ReturnType<typeof createKnownNodes>;

export function createKnownNodes({
  nodes,
  ask,
  getReadHeight = () => 0,
  settleMs = PICK_DEADLINE_MS,
}: KnownNodesOptions) {
  /** Whether a wallet on this node would lose blocks that it has already read. */
  function isFarBehind(answer: NodeAnswer): boolean {
    const height = heightOf(answer);
    return answer.ok && height > 0 && height < getReadHeight() - SHORT_CHAIN_BLOCKS;
  }

  /** Never throws: a node that can't be reached isn't `ok`. */
  async function probeNode(address: string): Promise<NodeProbe> {
    const startedAt = performance.now();
    const answer = await ask(address).catch(() => null);
    return { ok: false, latencyMs: performance.now() - startedAt, ...answer };
  }

  /** The address of the fastest node that has the whole chain, or null when none answers in time. */
  async function pickFastestNode(): Promise<string | null> {
    const alive: (NodeProbe & { address: string })[] = [];
    await new Promise<void>((end) => {
      setTimeout(end, PICK_DEADLINE_MS);
      const probes = nodes.map(async ({ address }) => {
        const probe = await probeNode(address);
        if (!probe.ok || isFarBehind(probe)) return;
        alive.push({ ...probe, address });
        // Every node sets this timer, and the first one to run out ends the wait.
        setTimeout(end, settleMs);
      });
      void Promise.all(probes).then(() => end());
    });
    const lowest = Math.max(...alive.map(heightOf)) - HEIGHT_TOLERANCE_BLOCKS;
    const [fastest] = alive
      .filter((probe) => heightOf(probe) >= lowest)
      .sort((a, b) => a.latencyMs - b.latencyMs);
    return fastest?.address ?? null;
  }

  /**
   * Returns the next node after this one that responds, in the order of the list and wrapping around at
   * its end. A node that is far behind is returned only if there is no other, and only to callers that ask
   * the user first.
   */
  async function nextCompatibleNode(
    address: string,
    { mayBeBehind = false } = {},
  ): Promise<KnownNode | null> {
    const position = nodes.findIndex((node) => node.address === address);
    const candidates = [...nodes.slice(position + 1), ...nodes.slice(0, position + 1)].filter(
      (node) => node.address !== address,
    );
    const probes = await Promise.all(candidates.map((node) => probeNode(node.address)));
    const find = (isUsable: (probe: NodeProbe) => boolean) =>
      candidates.find((_, index) => isUsable(probes[index]!)) ?? null;
    const next = find((probe) => probe.ok && !isFarBehind(probe));
    return next ?? (mayBeBehind ? find(({ ok }) => ok) : null);
  }

  return { nodes, probeNode, isFarBehind, pickFastestNode, nextCompatibleNode };
}

const heightOf = ({ height }: NodeAnswer) => Number(height) || 0;
