import { readConfiguration, saveConfiguration } from "../../lib/page/configuration.js";
import { $, appendLog } from "../../lib/ui/dom.js";
import { nextCompatibleNode, pickFastestNode } from "./nodes.js";

/** Sets another node when the one that is set doesn't answer. Never fails. */
export async function failoverNodeIfUnreachable(): Promise<void> {
  try {
    const node = await zano.daemonGetinfo().catch(() => null);
    if (node?.ok) return;
    const config = await readConfiguration();
    const current = config.daemonAddress.trim();
    const other = await findOtherNode(current, config.autoSelectNode);
    if (!other) return;
    await saveConfiguration({ daemonAddress: other });
    const change = `Node ${current || "(none)"} is unreachable — switching to ${other}.`;
    appendLog($("logArea"), change);
  } catch {
    // The next attempt goes to the same node and may fail too.
  }
}

async function findOtherNode(current: string, mayPick: boolean): Promise<string | null> {
  const fastest = mayPick ? await pickFastestNode().catch(() => null) : null;
  if (fastest && fastest !== current) return fastest;
  const next = await nextCompatibleNode(current);
  return next && next.address !== current ? next.address : null;
}
