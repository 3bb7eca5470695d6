// Moves the open wallet's program to the node that the user has chosen.
import type { WindowConfiguration } from "../../../contract/records/configuration.js";
import { readConfiguration, saveConfiguration } from "../../lib/page/configuration.js";
import { isWorkUnattended } from "../../lib/page/unattended-work.js";
import { $, appendLog } from "../../lib/ui/dom.js";
import { mayCloseWallet } from "../session/close-question.js";
import { currentSession, getSessionPassword, state } from "../state.js";
import { knownNodes } from "./nodes.js";
import { restartWallet } from "./restart.js";

/**
 * Restarts the program if it isn't on the chosen node. While something needs the program, its own node is chosen again
 * instead; only then does this return the configuration.
 */
export async function moveToChosenNode(): Promise<WindowConfiguration | null> {
  if (!getSessionPassword()) return null;
  const isCurrent = currentSession();
  const nodes = await findOtherChoice();
  if (!nodes || !isCurrent()) return null;
  if (!mayCloseWallet()) return saveConfiguration({ daemonAddress: nodes.own });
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
    await moveToChosenNode();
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
