// The node, and the address that the wallet program listens on. Fields are saved while the user
// types; a running wallet moves to another node once the user has finished choosing it.
import type { WindowConfiguration } from "../../../contract/records/configuration.js";
import { initAutoNode, showAutoNode } from "../../lib/nodes/auto-node.js";
import { createNodePicker, CUSTOM_NODE } from "../../lib/nodes/node-picker.js";
import { saveConfiguration } from "../../lib/page/configuration.js";
import { sayInRow } from "../../lib/settings/settings-note.js";
import { $, appendLog, copyText } from "../../lib/ui/dom.js";
import { runSingleFlight } from "../../lib/ui/single-flight.js";
import { moveToChosenNode } from "../backend/chosen-node.js";
import { confirmNode, knownNodes } from "../backend/nodes.js";
import {
  DEFAULT_DAEMON_ADDRESS,
  DEFAULT_RPC_BIND_IP,
  DEFAULT_RPC_BIND_PORT,
} from "../constants.js";

const AUTOSAVE_DELAY_MS = 350;
const MANUAL_CONTROLS = ["cfgNodeSelect", "cfgDaemon", "btnCopyDaemon"];

/** Each field saves only its own value, so that it can't restore another field's old one. */
const FIELDS = {
  cfgDaemon: { key: "daemonAddress", read: (text: string) => text || DEFAULT_DAEMON_ADDRESS },
  cfgBindIp: { key: "walletRpcBindIp", read: (text: string) => text || DEFAULT_RPC_BIND_IP },
  cfgBindPort: {
    key: "walletRpcBindPort",
    read: (text: string) => Number(text) || DEFAULT_RPC_BIND_PORT,
  },
} as const;
type FieldId = keyof typeof FIELDS;

/** The node before the user began to choose another. Typing saves values that may never be used. */
let nodeBefore = "";

const tell = (line: string) => appendLog($("logArea"), line);
const getField = (id: FieldId) => $<HTMLInputElement>(id);

const nodePicker = createNodePicker({
  ...knownNodes,
  id: "cfgNodeSelect",
  outdatedText: "This node hasn't installed Zano's emergency upgrade (v2.2.3.600).",
});
export const { probeNodes } = nodePicker;

const useSavedNode = () => runSingleFlight("settings-node-restart", moveToSavedNode);

export function showNetwork(config: WindowConfiguration): void {
  nodeBefore = config.daemonAddress.trim();
  for (const [id, { key, read }] of Object.entries(FIELDS)) {
    getField(id as FieldId).value = String(read(String(config[key])));
  }
  nodePicker.showNode(getField("cfgDaemon").value);
  showAutoNode(config.autoSelectNode, MANUAL_CONTROLS);
}

export function initNetwork(): void {
  for (const id of Object.keys(FIELDS)) bindField(id as FieldId);
  const daemonField = getField("cfgDaemon");
  daemonField.addEventListener("input", () => nodePicker.showNode(daemonField.value.trim()));

  const picker = $("cfgNodeSelect");
  picker.addEventListener("change", () => {
    const { value } = picker.dataset;
    if (!value || value === CUSTOM_NODE) return daemonField.focus();
    daemonField.value = value;
    void finish("cfgDaemon");
  });
  initAutoNode({
    name: "Auto node selection",
    save: (autoSelectNode) => saveConfiguration({ autoSelectNode }),
    show: showNetwork,
    onTurnedOn: useFastestNode,
    tell,
  });
  $("btnCopyDaemon").addEventListener("click", ({ currentTarget }) => {
    void copyText(daemonField.value.trim(), currentTarget as HTMLElement);
  });
}

function bindField(id: FieldId): void {
  let timer: ReturnType<typeof setTimeout> | undefined;
  let isTouched = false;
  const field = getField(id);
  field.addEventListener("input", () => {
    isTouched = true;
    clearTimeout(timer);
    timer = setTimeout(() => void save(id), AUTOSAVE_DELAY_MS);
  });
  function leave(): void {
    // The user may have switched to another window to copy the rest of an address.
    if (!isTouched || !document.hasFocus()) return;
    isTouched = false;
    clearTimeout(timer);
    void finish(id);
  }
  field.addEventListener("change", leave);
  field.addEventListener("blur", leave);
}

/** Returns the saved value: an empty field stands for the default. */
async function save(id: FieldId): Promise<string | null> {
  const { key, read } = FIELDS[id];
  const value = read(getField(id).value.trim());
  try {
    await saveConfiguration({ [key]: value });
    sayInRow(`${id}Message`, "");
    tell("Saved settings.");
    return String(value);
  } catch (error) {
    tellProblem(id, "Settings save failed", error);
    return null;
  }
}

/** Also writes to the log, where the user looks for the wallet program's reaction. */
function tellProblem(id: FieldId, action: string, error: unknown): void {
  const text = `${action}: ${(error as Error).message}`;
  tell(text);
  sayInRow(`${id}Message`, text, { problem: true });
}

/** Called when the user is done with the field. */
async function finish(id: FieldId): Promise<void> {
  if (id === "cfgDaemon" && !(await confirmChoice())) return;
  const saved = await save(id);
  if (saved === null) return;
  getField(id).value = saved;
  if (id !== "cfgDaemon") return;
  nodeBefore = saved;
  nodePicker.showNode(saved);
  try {
    await useSavedNode();
  } catch (error) {
    tellProblem(id, "Could not connect to the node", error);
  }
}

/** Returns false if the user took the choice back, or has made another one meanwhile. */
async function confirmChoice(): Promise<boolean> {
  const field = getField("cfgDaemon");
  const choice = field.value;
  const isWanted = !choice.trim() || (await confirmNode(choice.trim()));
  if (field.value !== choice) return false;
  if (!isWanted) showNetwork(await saveConfiguration({ daemonAddress: nodeBefore }));
  return isWanted;
}

async function useFastestNode(): Promise<void> {
  tell("Finding the fastest node…");
  const daemonAddress = await knownNodes.pickFastestNode();
  if (!daemonAddress) return tell("No node responded; keeping the current node.");
  showNetwork(await saveConfiguration({ daemonAddress }));
  tell(`Fastest node selected (${daemonAddress}).`);
  await useSavedNode();
}

async function moveToSavedNode(): Promise<void> {
  const config = await moveToChosenNode();
  if (config) showNetwork(config);
}
