// The wallet program waits for minutes on a node that doesn't answer, so the node is checked before the
// password is used.
import { $ } from "../../lib/ui/dom.js";
import { readNodeAddress } from "../nodes/node-address.js";
import { getFreshProbe, probeDaemon } from "../nodes/node-probe.js";
import { nodeChosen } from "./fastest-node.js";
import { unlockNodePicker } from "./unlock-node-picker.js";

/** An answer younger than this is still valid. */
const PROBE_FRESH_MS = 20_000;
/** When the last answer is older than this, typing in the password field starts a new probe. */
const PROBE_REFRESH_MS = 5_000;

/** The node that the next attempt uses without checking it again. */
let silentNode = "";

export function initNodeCheck(unlockSilently: (progress: string) => Promise<boolean>): void {
  unlockNodePicker.init({ onPicked: forgetSilentNode, unlockSilently });
  const field = $<HTMLInputElement>("unlockPassword");
  field.addEventListener("input", () => {
    if (!getFreshProbe(PROBE_REFRESH_MS)) void probeDaemon();
  });
}

/** Returns what to tell the user if the node is silent or of no use, or "". */
export async function findSilentNode(signal: AbortSignal): Promise<string> {
  await nodeChosen();
  const address = await readNodeAddress();
  if (address === silentNode) return "";
  let probe = getFreshProbe(PROBE_FRESH_MS) ?? (await probeDaemon());
  if (!probe.ok) probe = await probeDaemon();
  if (probe.ok) return "";
  signal.throwIfAborted();
  unlockNodePicker.open();
  if (probe.ofTestNetwork) {
    return `${address} belongs to a test network, so your wallet can't use it. Pick another node below.`;
  }
  silentNode = address;
  if (probe.wrongDate) return probe.wrongDate;
  return `${address} didn't respond. It may be full. Check your internet connection, pick another node below, or click Ok to try it anyway. On hotel or train Wi-Fi, log in with your browser first.`;
}

/** Called each time the prompt opens or closes. */
export function resetNodeCheck(): void {
  forgetSilentNode();
  unlockNodePicker.close();
}

function forgetSilentNode(): void {
  silentNode = "";
}
