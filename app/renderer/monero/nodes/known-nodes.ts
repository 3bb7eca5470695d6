// The nodes that the wallet program can be started with.
import { createKnownNodes } from "../../lib/nodes/known-nodes.js";
import { KNOWN_NODES } from "../constants.js";
import { state } from "../state.js";

const SETTLE_MS = 300;

export const knownNodes = createKnownNodes({
  nodes: KNOWN_NODES,
  ask: (daemonAddress) => monero.getinfo({ daemonAddress }),
  getReadHeight: () => state.program.walletHeight ?? 0,
  settleMs: SETTLE_MS,
});
