// The node in Settings. A running wallet program keeps the node that it was started with, so a choice
// applies from the next unlock on.
import type { WindowConfiguration } from "../../../contract/records/configuration.js";
import { initAutoNode, showAutoNode } from "../../lib/nodes/auto-node.js";
import { createNodeChoice } from "../../lib/nodes/node-choice.js";
import { readConfiguration, saveConfiguration } from "../../lib/page/configuration.js";
import { sayInRow } from "../../lib/settings/settings-note.js";
import { tellInSettings } from "../../lib/settings/wallet-settings.js";
import { $ } from "../../lib/ui/dom.js";
import { runSingleFlight } from "../../lib/ui/single-flight.js";
import { DEFAULT_DAEMON_ADDRESS } from "../constants.js";
import { knownNodes, saveFastestNode } from "./known-nodes.js";
import { nodeAddressOf } from "./node-address.js";
import { forgetDaemonProbe } from "./node-probe.js";

const choice = createNodeChoice({ ...knownNodes, id: "nodeSelect" });

/** Called each time Settings opens. */
export function showNodeSettings(config: WindowConfiguration): void {
  showNode(config);
  choice.probeNodes();
}

export function initNodeSettings(): void {
  choice.initChoice();
  initAutoNode({
    name: "Auto node selection",
    save: (autoSelectNode) => saveConfiguration({ monero: { autoSelectNode } }),
    show: showNode,
    onTurnedOn: useFastestNode,
    tell: tellInSettings,
  });
  $("btnSaveSettings").addEventListener("click", () => {
    void runSingleFlight("save-node", saveChoice, { buttonId: "btnSaveSettings" });
  });
}

function showNode(config: WindowConfiguration): void {
  choice.showChoice(nodeAddressOf(config));
  showAutoNode(config.monero.autoSelectNode, choice.controls);
}

async function saveChoice(): Promise<void> {
  sayInRow("customNodeMessage", "");
  try {
    const daemonAddress = choice.readChoice() || DEFAULT_DAEMON_ADDRESS;
    showNode(await saveConfiguration({ monero: { daemonAddress } }));
    forgetDaemonProbe();
    tellInSettings("Saved. The new node applies the next time you unlock.");
  } catch (error) {
    const problem = `Monero node: ${(error as Error).message}`;
    tellInSettings(problem);
    sayInRow("customNodeMessage", problem, { problem: true });
  }
}

async function useFastestNode(): Promise<void> {
  tellInSettings("Finding the fastest node…");
  const fastest = await saveFastestNode();
  const config = await readConfiguration();
  // The user has chosen a node in the unlock prompt meanwhile.
  if (!config.monero.autoSelectNode) return;
  if (!fastest) return tellInSettings("No node responded; keeping the current node.");
  showNode(config);
  tellInSettings(`Fastest node selected (${fastest}). It applies the next time you unlock.`);
}
