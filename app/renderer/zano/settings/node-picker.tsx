// The nodes to choose from, each with how fast it answers.
import { assetUrl } from "../../lib/page/asset-url.js";
import { $ } from "../../lib/ui/dom.js";
import { showDropdown } from "../../lib/ui/dropdown.js";
import { type NodeProbe, probeNode } from "../backend/nodes.js";
import { KNOWN_NODES } from "../constants.js";

/** For an address that the user typed. */
export const CUSTOM_NODE = "custom";
const OK_BELOW_MS = 400;
const OUTDATED = "This node hasn't installed Zano's emergency upgrade (v2.2.3.600).";

/** By address. Each showing of Settings begins anew. */
let probes = new Map<string, NodeProbe>();

/** Shows the address as the choice. One that isn't on the list is the user's own. */
export function showNode(address: string): void {
  const nodes = KNOWN_NODES.map((node) => ({
    value: node.address,
    label: `${node.label} (${node.address})`,
    icon: assetUrl(`flags/${node.flag}.svg`),
    badge: <Latency probe={probes.get(node.address)} />,
  }));
  const isKnown = KNOWN_NODES.some((node) => node.address === address);
  showDropdown(
    $("cfgNodeSelect"),
    [...nodes, { value: CUSTOM_NODE, label: "Custom…" }],
    isKnown ? address : CUSTOM_NODE,
  );
}

/** Asks every node anew, once the picker is there. */
export function probeNodes(): void {
  const own = new Map<string, NodeProbe>();
  probes = own;
  const repaint = () => showNode($("cfgNodeSelect").dataset.value!);
  repaint();
  for (const node of KNOWN_NODES) {
    void probeNode(node).then((probe) => {
      own.set(node.address, probe);
      if (own === probes) repaint();
    });
  }
}

function Latency({ probe }: { probe?: NodeProbe }) {
  if (!probe) return <span class="nodeLatency">…</span>;
  if (!probe.ok) {
    return (
      <span class="nodeLatency bad" title={probe.outdated ? OUTDATED : undefined}>
        {probe.outdated ? "outdated" : "unreachable"}
      </span>
    );
  }
  const ms = Math.round(probe.latencyMs);
  return (
    <span class={ms < OK_BELOW_MS ? "nodeLatency ok" : "nodeLatency slow"}>
      {ms < 1000 ? `${ms} ms` : `${(ms / 1000).toFixed(1)} s`}
    </span>
  );
}
