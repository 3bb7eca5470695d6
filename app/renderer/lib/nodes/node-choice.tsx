// The card in Settings where the user lets the wallet choose its node, picks one from a list, or types an address.
import { $ } from "../ui/dom.js";
import { SelectField, TextField } from "../ui/fields.js";
import { AutoNodeRow, ProxyHint, TRUST_HINT } from "./auto-node.js";
import { createNodePicker, CUSTOM_NODE, type NodePickerOptions } from "./node-picker.js";

interface NodeCardProps {
  /** The switch that lets the wallet choose. */
  auto: { title: string; text: string };
  /** The list of nodes; its id is that of the picker. */
  list: { id: string; label: string; hint: string };
  custom: { label: string; hint: string };
}

export function NodeCard({ auto, list, custom }: NodeCardProps) {
  return (
    <div class="card">
      <AutoNodeRow {...auto} />
      <div class="row cardBody">
        <SelectField id={list.id} label={list.label} />
        <p class="hint">{list.hint}</p>
        <TextField
          id="customNode"
          class="mono"
          placeholder="host:port"
          messageId="customNodeMessage"
          actions={
            <button id="btnSaveSettings" class="button compact" type="button">
              Save
            </button>
          }
          label={custom.label}
          hint={`${custom.hint} ${TRUST_HINT}`}
        />
        <ProxyHint />
      </div>
    </div>
  );
}

export function createNodeChoice(options: NodePickerOptions) {
  const { showNode, probeNodes } = createNodePicker(options);
  const getPicker = () => $(options.id);
  const getField = () => $<HTMLInputElement>("customNode");
  const getPicked = () => {
    const { value = "" } = getPicker().dataset;
    return value === CUSTOM_NODE ? "" : value;
  };

  /** Shows an address, or the value of the picker's first option. */
  function showChoice(choice: string): void {
    showNode(choice);
    getField().value = getPicked() ? "" : choice;
  }

  function initChoice(): void {
    getPicker().addEventListener("change", () => {
      if (getPicked()) getField().value = "";
      else getField().focus();
    });
    getField().addEventListener("input", () => showNode(CUSTOM_NODE));
  }

  return {
    /** The ids of the controls to disable while the wallet chooses. */
    controls: [options.id, "customNode", "btnSaveSettings"],
    /** What is typed, or else what is picked. */
    readChoice: () => getField().value.trim() || getPicked(),
    showChoice,
    initChoice,
    probeNodes,
  };
}
