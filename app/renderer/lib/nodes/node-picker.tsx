// The list of nodes in Settings, each with its latency.
import { assetUrl } from "../page/asset-url.js";
import { $ } from "../ui/dom.js";
import { type DropdownOption, showDropdown } from "../ui/dropdown.js";
import type { KnownNodes, NodeProbe } from "./known-nodes.js";
import { Latency } from "./latency.js";

/** The choice of an address that the user typed. */
export const CUSTOM_NODE = "custom";

export interface NodePickerOptions extends Pick<KnownNodes, "nodes" | "probeNode"> {
  /** The id of the dropdown. */
  id: string;
  /** Shown before the nodes, for a choice that isn't one of them. */
  firstOption?: DropdownOption;
  /** What an outdated node lacks. */
  outdatedText?: string;
}

export function createNodePicker(options: NodePickerOptions) {
  const { id, nodes, probeNode, firstOption, outdatedText } = options;
  /** The results by address, which are cleared each time Settings are shown. */
  let probes = new Map<string, NodeProbe>();

  /** Shows the address as the choice. One that isn't on the list counts as the user's own. */
  function showNode(address: string): void {
    const choices: DropdownOption[] = nodes.map((node) => ({
      value: node.address,
      label: `${node.label} (${node.address})`,
      icon: node.flag && assetUrl(`flags/${node.flag}.svg`),
      badge: <Latency probe={probes.get(node.address)} outdatedText={outdatedText} />,
    }));
    if (firstOption) choices.unshift(firstOption);
    const isKnown = choices.some(({ value }) => value === address);
    choices.push({ value: CUSTOM_NODE, label: "Custom…" });
    showDropdown($(id), choices, isKnown ? address : CUSTOM_NODE);
  }

  /** Tests every node again. Called once the picker is on the page. */
  function probeNodes(): void {
    const own = new Map<string, NodeProbe>();
    probes = own;
    const repaint = () => showNode($(id).dataset.value!);
    repaint();
    for (const { address } of nodes) {
      void probeNode(address).then((probe) => {
        own.set(address, probe);
        if (own === probes) repaint();
      });
    }
  }

  return { showNode, probeNodes };
}
