import { ALIAS_FALLBACK_NODES, ZANO_NODE_ADDRESSES } from "../../app/contract/build-settings.js";
import { setConfig } from "../../app/main/config/config.js";

/** Makes these the only nodes that the application knows. The first one is configured. */
export function listZanoNodes(nodes: readonly string[]): void {
  for (const name of Object.keys(ZANO_NODE_ADDRESSES)) {
    Reflect.deleteProperty(ZANO_NODE_ADDRESSES, name);
  }
  ALIAS_FALLBACK_NODES.splice(0, Infinity, ...nodes);
  setConfig({ daemonAddress: nodes[0] ?? "", autoSelectNode: true });
}
