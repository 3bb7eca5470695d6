// A wallet shows no new payments while its node is away, so the node is checked first.
import { readConfiguration } from "../../lib/page/configuration.js";
import { readProgramState } from "../backend/program-state.js";
import { unlockState } from "../unlock-state.js";
import { isNodeCheckSkipped, offerSettings, showMessage } from "./unlock-prompt.js";

const PREFLIGHT_FRESH_MS = 6000;
const NODE_RETRY_MS = 1500;
const SLOW_NODE_RETRY_MS = 2000;

const wait = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));

/** Returns what is wrong with the node that the wallet program would use, or "". */
export async function findNodeProblem(signal: AbortSignal): Promise<string> {
  const backend = await readProgramState().catch(() => null);
  signal.throwIfAborted();
  // With `lastPreflightOkAt` 5,999 ms ago the node isn't asked; at 6,000 ms it is.
  const isKnownGood = Date.now() - unlockState.lastPreflightOkAt < PREFLIGHT_FRESH_MS;
  if (backend?.status === "running" || isNodeCheckSkipped() || isKnownGood) return "";

  showMessage("Checking daemon…");
  let node = await askNode();
  // Only a node that failed to answer gets a second try, 1.5 seconds later. An outdated one has
  // answered, and asking again so soon would hardly change that.
  if (!node.ok && !node.outdated) {
    await wait(NODE_RETRY_MS);
    signal.throwIfAborted();
    node = await askNode();
  }
  // Read only for the address in the message. If reading fails, the message says "(unset)".
  const config = node.ok ? null : await readConfiguration().catch(() => null);
  signal.throwIfAborted();
  if (node.ok) return "";
  const address = config?.daemonAddress.trim() || "(unset)";
  return node.outdated
    ? `Node ${address} hasn't installed Zano's emergency upgrade and is still on the abandoned chain. Click Change node to pick another.`
    : `The node ${address} didn't respond. Check your internet connection, change the node, or click Ok to try anyway.`;
}

/** The start continues meanwhile, and may still succeed. */
export async function warnOfSilentNode(signal: AbortSignal): Promise<void> {
  // It takes two failed answers, with 2 seconds between them, to show the warning. An outdated
  // node counts as failed here too.
  if ((await askNode()).ok || signal.aborted) return;
  await wait(SLOW_NODE_RETRY_MS);
  // The start can end during the wait or the second request, so the signal is read after both.
  // Otherwise this warning could replace a newer message.
  if (signal.aborted || (await askNode()).ok || signal.aborted) return;
  offerSettings();
  showMessage(
    "The node doesn't answer. Check your internet connection, or choose another node in Settings.",
    "error",
  );
}

/**
 * Never rejects: a failed call becomes a plain `ok: false` without `outdated`, which
 * `findNodeProblem` answers with its retry.
 */
async function askNode(): Promise<{ ok: boolean; outdated?: boolean }> {
  return zano.daemonGetinfo().catch(() => ({ ok: false }));
}
