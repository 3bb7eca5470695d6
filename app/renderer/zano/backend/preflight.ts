// While no backend runs, the sidebar shows whether the node can be reached.
import { readConfiguration } from "../../lib/page/configuration.js";
import { paintSyncDetails } from "../../lib/sync/sync-details.js";
import { KNOWN_NODES } from "../constants.js";
import { state } from "../state.js";
import { unlockState } from "../unlock-state.js";
import { setConnectionStatus } from "../views.js";

const PROBE_PAUSE_MS = 4000;
let generation = 0;

/** The name that the page shows for a node. */
export function nodeLabelOf(address = ""): string {
  return KNOWN_NODES.find((node) => node.address === address)?.label ?? (address || "node");
}

/** Probes until it is stopped. Replaces an earlier preflight. */
export async function startDaemonPreflight(): Promise<void> {
  const own = ++generation;
  const isCurrent = () => own === generation;
  const config = await readConfiguration().catch(() => null);
  if (!isCurrent()) return;
  const label = nodeLabelOf(config?.daemonAddress.trim());
  setConnectionStatus({ phase: "connecting" });
  paintSyncDetails({ nodeProbe: "checking" }, label);
  while (isCurrent()) {
    await probe(isCurrent, label);
    await new Promise((resolve) => setTimeout(resolve, PROBE_PAUSE_MS));
  }
}

export function stopDaemonPreflight(): void {
  generation += 1;
}

async function probe(isCurrent: () => boolean, label: string): Promise<void> {
  const node = await zano.daemonGetinfo().catch(() => null);
  if (!isCurrent()) return;
  unlockState.lastPreflightOkAt = node?.ok ? Date.now() : 0;
  state.daemonHeight = (node?.ok && node.height) || null;
  if (!node?.ok) {
    setConnectionStatus({ phase: "offline" });
    paintSyncDetails({ nodeProbe: "unreachable" }, label);
    return;
  }
  setConnectionStatus({ phase: "connecting" });
  paintSyncDetails({ nodeProbe: "reachable", daemonHeight: state.daemonHeight }, label);
}
