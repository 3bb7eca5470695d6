import { createKnownNodes } from "../../lib/nodes/known-nodes.js";
import { KNOWN_NODES } from "../constants.js";

export const knownNodes = createKnownNodes({
  nodes: KNOWN_NODES,
  ask: (daemonAddress) => zano.daemonGetinfo({ daemonAddress }),
});

export const { pickFastestNode, nextCompatibleNode } = knownNodes;
