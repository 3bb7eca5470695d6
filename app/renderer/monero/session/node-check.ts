// The wallet program waits for minutes on a node that doesn't answer, so the node is asked before a password
// is used.
import { $ } from "../../lib/ui/dom.js";
import { readNodeAddress } from "../nodes/node-address.js";
import { getFreshProbe, probeDaemon } from "../nodes/node-probe.js";
import { nodeChosen } from "./fastest-node.js";
import { unlockNodePicker } from "./unlock-node-picker.js";

/** Under this age the last answer counts. */
const PROBE_FRESH_MS = 20_000;
/** From this age on, typing in the password field brings a new one. */
const PROBE_REFRESH_MS = 5_000;

/** The next attempt goes to it without a question. */
let silentNode = "";

export function initNodeCheck(unlockSilently: (progress: string) => Promise<boolean>): void {
  unlockNodePicker.init({ onPicked: forgetSilentNode, unlockSilently });
  const field = $<HTMLInputElement>("unlockPassword");
  field.addEventListener("input", () => {
    if (!getFreshProbe(PROBE_REFRESH_MS)) void probeDaemon();
  });
}

/** Answers what to tell the user while the node is silent, or "". */
export async function findSilentNode(signal: AbortSignal): Promise<string> {
  await nodeChosen();
  const address = await readNodeAddress();
  if (address === silentNode) return "";
  const probe = getFreshProbe(PROBE_FRESH_MS) ?? (await probeDaemon());
  if (probe.ok || (await probeDaemon()).ok) return "";
  signal.throwIfAborted();
  silentNode = address;
  unlockNodePicker.open();
  return `${address} didn't respond. Check your internet connection, pick another node below, or click Ok to try it anyway.`;
}

/** Each time the prompt comes or goes. */
export function resetNodeCheck(): void {
  forgetSilentNode();
  unlockNodePicker.close();
}

function forgetSilentNode(): void {
  silentNode = "";
}
