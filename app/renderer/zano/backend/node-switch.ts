// The arrows beside the sync status, which switch to the next node.
import { createLogger } from "../../lib/logger.js";
import { readConfiguration, saveConfiguration } from "../../lib/page/configuration.js";
import { paintSyncDetails } from "../../lib/sync/sync-details.js";
import { $, appendLog } from "../../lib/ui/dom.js";
import { showNotice } from "../../lib/ui/notice.js";
import { runSingleFlight } from "../../lib/ui/single-flight.js";
import { mayCloseWallet } from "../session/close-question.js";
import { loadSettingsIntoView } from "../settings/index.js";
import { getSessionPassword, currentSession } from "../state.js";
import { setConnectionStatus } from "../views.js";
import { confirmNode, nextCompatibleNode } from "./nodes.js";
import { restartWallet } from "./restart.js";

const log = createLogger("ui");

export function initNodeSwitch(): void {
  const button = $<HTMLButtonElement>("sidebarSwitchNode");
  button.addEventListener("click", () => {
    void runSingleFlight("sidebar-switch-node", () => switchNode(button));
  });
}

async function switchNode(button: HTMLButtonElement): Promise<void> {
  if (!getSessionPassword() || !mayCloseWallet()) return;
  button.disabled = true;
  button.classList.add("spinning");
  try {
    await switchToNextNode();
  } catch (error) {
    log.warn("node switch failed:", (error as Error).message);
  } finally {
    button.classList.remove("spinning");
    button.disabled = false;
  }
}

async function switchToNextNode(): Promise<void> {
  const isCurrent = currentSession();
  const { daemonAddress } = await readConfiguration();
  const node = await nextCompatibleNode(daemonAddress.trim(), { mayBeBehind: true });
  if (!isCurrent()) return;
  if (!node) {
    const text =
      "No other node is reachable on the upgraded Zano chain right now. If the wallet is offline, check your internet connection.";
    appendLog($("logArea"), text);
    return showNotice({ id: "noOtherNodeDialog", title: "The node stays", text, isLate: true });
  }
  if (!(await confirmNode(node.address, node.label)) || !isCurrent()) return;
  await saveConfiguration({ daemonAddress: node.address });
  if (!isCurrent()) return;
  setConnectionStatus({ phase: "connecting" });
  paintSyncDetails({ nodeProbe: "switching" }, node.label);
  await restartWallet();
  // Settings saves its fields automatically, and would bring the old node back.
  if ($("settingsView").checkVisibility()) await loadSettingsIntoView();
}
