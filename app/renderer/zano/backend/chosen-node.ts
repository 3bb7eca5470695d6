// Moves the open wallet's program to the node that the user has chosen.
import type { WindowConfiguration } from "../../../contract/records/configuration.js";
import { readConfiguration, saveConfiguration } from "../../lib/page/configuration.js";
import { isWorkUnattended } from "../../lib/page/unattended-work.js";
import { NODE_CHANGE, type ScanLoss } from "../../lib/sync/scan-loss.js";
import { $, appendLog } from "../../lib/ui/dom.js";
import { mayCloseWallet } from "../session/close-question.js";
import { currentSession, getSessionPassword, state } from "../state.js";
import { knownNodes } from "./nodes.js";
import { restartWallet } from "./restart.js";

const SILENT_NODE: ScanLoss = {
  action: "Switch",
  cost: "Its node doesn't answer. Switching to the one that you chose would start that scan from the beginning.",
};

/**
 * Restarts the program if it isn't on the chosen node. If the user prefers to keep a scan, the program's own node is
 * chosen again; only then does this return the configuration.
 */
export async function moveToChosenNode(loss = NODE_CHANGE): Promise<WindowConfiguration | null> {
  if (!getSessionPassword()) return null;
  const isCurrent = currentSession();
  const nodes = await findOtherChoice();
  if (!nodes) return null;
  if (!(await mayCloseWallet(loss))) {
    // A lock closes the question, which is no answer.
    return isCurrent() ? saveConfiguration({ daemonAddress: nodes.own }) : null;
  }
  if (!isCurrent()) return null;
  appendLog($("logArea"), `Node changed — reconnecting to ${nodes.chosen}…`);
  await restartWallet();
  // The user may have chosen another node meanwhile.
  return isCurrent() ? moveToChosenNode() : null;
}

/**
 * Called after an unlock: the program may have been kept while the wallet was locked, and the user may have chosen another
 * node because its own is silent.
 */
export async function leaveSilentNode(): Promise<void> {
  const isCurrent = currentSession();
  try {
    const nodes = await findOtherChoice();
    if (!nodes) return;
    const [own, chosen] = await Promise.all([nodes.own, nodes.chosen].map(knownNodes.probeNode));
    const isNeeded = state.sendInProgress || isWorkUnattended();
    if (own!.ok || !chosen!.ok || isNeeded || !isCurrent()) return;
    await moveToChosenNode(SILENT_NODE);
  } catch {
    // The page shows why the wallet has no program, and keeps trying to start it.
  }
}

/** Compares with the running program's node: the previously saved one may never have been in use. */
async function findOtherChoice(): Promise<{ own: string; chosen: string } | null> {
  const [config, backend] = await Promise.all([readConfiguration(), zano.simplewalletState()]);
  const isLive = backend.status === "running" || backend.status === "starting";
  const [own, chosen] = [backend.daemonAddress, config.daemonAddress.trim()];
  return isLive && own && own !== chosen ? { own, chosen } : null;
}
