// When the page starts, the wallet may choose its node automatically, before the wallet program
// starts with one.
import { readConfiguration } from "../../lib/page/configuration.js";
import { prewarmMoneroBackend } from "../backend/start.js";
import { saveFastestNode } from "../nodes/known-nodes.js";

let choice: Promise<void> = Promise.resolve();

/** Takes two seconds at most. If no node answers, the configured one stays. */
export function chooseFastestNode(): void {
  choice = choose().catch(() => {});
}

/** Resolves once the configured node is the one to ask and to start with. */
export const nodeChosen = () => choice;

/** Called while the user types the password. */
export function prepareUnlock(): void {
  void choice.then(prewarmMoneroBackend);
}

async function choose(): Promise<void> {
  if ((await readConfiguration()).monero.autoSelectNode) await saveFastestNode();
}
