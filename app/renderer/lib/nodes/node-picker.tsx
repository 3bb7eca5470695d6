// The nodes to choose from in Settings, each with how fast it answers.
import { assetUrl } from "../page/asset-url.js";
import { $ } from "../ui/dom.js";
import { type DropdownOption, showDropdown } from "../ui/dropdown.js";
import type { KnownNodes, NodeProbe } from "./known-nodes.js";
import { Latency } from "./latency.js";

/** For an address that the user typed. */
export const CUSTOM_NODE = "custom";

export interface NodePickerOptions extends Pick<KnownNodes, "nodes" | "probeNode"> {
  /** Of the dropdown. */
  id: string;
  /** Stands before the nodes, for a choice that names none of them. */
  firstOption?: DropdownOption;
  /** What an outdated node lacks. */
  outdatedText?: string;
}

export function createNodePicker(options: NodePickerOptions) {
  const { id, nodes, probeNode, firstOption, outdatedText } = options;
  /** By address. Each showing of Settings begins anew. */
  let probes = new Map<string, NodeProbe>();

  /** Shows the address as the choice. One that isn't on the list is the user's own. */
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

  /** Asks every node anew, once the picker is there. */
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
