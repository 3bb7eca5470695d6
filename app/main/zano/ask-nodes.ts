// Asks Zano's nodes what the chain says. A node can lie or be a few blocks behind, so two must say the same. Only a
// node that the user chose is believed alone, and then no other one learns whom they pay.
import { isDeepStrictEqual } from "node:util";
import { ALIAS_FALLBACK_NODES, ZANO_NODE_ADDRESSES } from "../../contract/build-settings.js";
import { isOwnNode } from "../../contract/own-node.js";
import { getConfig } from "../config/config.js";
import { gatherUntil } from "../gather-until.js";
import { recentNodeProbe } from "./install/compatibility.js";

/** An error says nothing about the chain. */
export type NodeAnswer<Value> = { value: Value } | { error: string };

/** `isUnconfirmed` if nodes have answered, but no two the same. */
export type AgreedAnswer<Value> = { value: Value } | { error: string; isUnconfirmed?: true };

const NODE_PROBE_TIMEOUT_MS = 3_000;

export const NO_NODE = "No daemon configured.";

export async function askNodes<Value>(
  ask: (node: string) => Promise<NodeAnswer<Value>>,
): Promise<AgreedAnswer<Value>> {
  const { nodes, votes } = chooseNodes();
  const isAgreed = (answer: NodeAnswer<Value>, all: readonly NodeAnswer<Value>[]) =>
    "value" in answer && all.filter((other) => isDeepStrictEqual(other, answer)).length >= votes;
  const asked = nodes.map(async (node) =>
    (await isUpToDate(node)) ? ask(node) : { error: NO_NODE },
  );
  const answers = await gatherUntil(asked, isAgreed);
  const agreed = answers.find((answer) => isAgreed(answer, answers));
  if (agreed) return agreed;
  return answers.some((answer) => "value" in answer)
    ? { error: "No two daemons agree.", isUnconfirmed: true }
    : (answers.at(-1) ?? { error: NO_NODE });
}

export const configuredNode = () => getConfig().daemonAddress.trim();

/** The message for a node that gave no answer. */
export function describeNodeFailure(error: unknown): string {
  const { name, message } = error as Error;
  return name === "TimeoutError" ? "Daemon timeout." : message || "Network error.";
}

function chooseNodes(): { nodes: string[]; votes: number } {
  const configured = configuredNode();
  const listed = Object.values(ZANO_NODE_ADDRESSES);
  if (isOwnNode(listed, getConfig())) return { nodes: [configured], votes: 1 };
  return {
    nodes: [...new Set([configured, ...ALIAS_FALLBACK_NODES, ...listed])].filter(Boolean),
    votes: 2,
  };
}

/** True also for an unreachable node: only an answer can show that a node is syncing or on the abandoned chain. */
async function isUpToDate(node: string): Promise<boolean> {
  const probe = await recentNodeProbe(node, { timeoutMs: NODE_PROBE_TIMEOUT_MS });
  return !probe.outdated && !(probe.reachable && probe.isSyncing);
}
