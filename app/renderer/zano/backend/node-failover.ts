import { replaceSilentNode } from "../../lib/nodes/node-failover.js";
import { readConfiguration, saveConfiguration } from "../../lib/page/configuration.js";
import { $, appendLog } from "../../lib/ui/dom.js";
import { knownNodes } from "./nodes.js";

/** Answers whether another node was set. Never fails. */
export function failoverNodeIfUnreachable(): Promise<boolean> {
  return replaceSilentNode({
    knownNodes,
    readSettings: readConfiguration,
    saveNode: (daemonAddress) => saveConfiguration({ daemonAddress }),
    tell: (line) => appendLog($("logArea"), line),
  });
}
