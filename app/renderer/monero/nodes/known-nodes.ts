// The nodes that the wallet program can be started with.
import { createKnownNodes } from "../../lib/nodes/known-nodes.js";
import { readConfiguration, saveConfiguration } from "../../lib/page/configuration.js";
import { KNOWN_NODES } from "../constants.js";
import { state } from "../state.js";
import { forgetDaemonProbe } from "./node-probe.js";

const SETTLE_MS = 300;

export const knownNodes = createKnownNodes({
  nodes: KNOWN_NODES,
  ask: (daemonAddress) => monero.getinfo({ daemonAddress }),
  getReadHeight: () => state.program.walletHeight ?? 0,
  settleMs: SETTLE_MS,
});

/** Returns the fastest node if it is now the configured one, else null. Takes two seconds at most. */
export async function saveFastestNode(): Promise<string | null> {
  const daemonAddress = await knownNodes.pickFastestNode();
  const settings = (await readConfiguration()).monero;
  // The user may have chosen a node meanwhile.
  if (!daemonAddress || !settings.autoSelectNode) return null;
  if (daemonAddress !== settings.daemonAddress.trim()) {
    await saveConfiguration({ monero: { daemonAddress } });
    forgetDaemonProbe();
  }
  return daemonAddress;
}
