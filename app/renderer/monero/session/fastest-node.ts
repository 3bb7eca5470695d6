// At the start the wallet may choose its node itself, before the wallet program starts with one.
import { readConfiguration, saveConfiguration } from "../../lib/page/configuration.js";
import { prewarmMoneroBackend } from "../backend/start.js";
import { knownNodes } from "../nodes/known-nodes.js";
import { forgetDaemonProbe } from "../nodes/node-probe.js";

let choice: Promise<void> = Promise.resolve();

/** Takes two seconds at most. The node stays as it is when none answers. */
export function chooseFastestNode(): void {
  choice = choose().catch(() => {});
}

/** The node that is set from then on is the one to ask and to start with. */
export const nodeChosen = () => choice;

/** While the password is typed. */
export function prepareUnlock(): void {
  void choice.then(prewarmMoneroBackend);
}

async function choose(): Promise<void> {
  const { autoSelectNode, daemonAddress } = (await readConfiguration()).monero;
  const fastest = autoSelectNode ? await knownNodes.pickFastestNode() : null;
  if (!fastest || fastest === daemonAddress.trim()) return;
  // The user may have chosen one meanwhile.
  if (!(await readConfiguration()).monero.autoSelectNode) return;
  await saveConfiguration({ monero: { daemonAddress: fastest } });
  forgetDaemonProbe();
}
