import { ZANO_NODE_ADDRESSES } from "../../../contract/build-settings.js";
import { isOwnNode } from "../../../contract/own-node.js";
import { replaceSilentNode } from "../../lib/nodes/node-failover.js";
import { readConfiguration, saveConfiguration } from "../../lib/page/configuration.js";
import { $, appendLog } from "../../lib/ui/dom.js";
import { knownNodes } from "./nodes.js";
import { readProgramState } from "./program-state.js";

/** Whether the wallet waits for its node, however long it is away. */
export async function keepsNode(): Promise<boolean> {
  const config = await readConfiguration().catch(() => null);
  return config !== null && isOwnNode(Object.values(ZANO_NODE_ADDRESSES), config);
}

/** Returns whether a restart would use another node, one that answers. Never throws. */
export async function failoverNodeIfUnreachable(isLasting: boolean): Promise<boolean> {
  const backend = await readProgramState().catch(() => null);
  return replaceSilentNode({
    knownNodes,
    isLasting,
    readSettings: readConfiguration,
    saveNode: (daemonAddress) => saveConfiguration({ daemonAddress }),
    tell: (line) => appendLog($("logArea"), line),
    getUsedNode: () => backend?.daemonAddress,
  });
}
