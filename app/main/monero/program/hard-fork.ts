import { jsonRpcCall } from "../rpc/calls.js";
import { daemonRpcUrl } from "../rpc/daemon-url.js";

/** The newest hard fork that Monero's wallet program knows. Raise it when you replace the program. */
const KNOWN_HARD_FORK = 16;
const NODE_TIMEOUT_MS = 6_000;

/** Whether the network has had a newer one, according to the node; null if that doesn't say. */
export async function hasUnknownHardFork(nodeAddress: string): Promise<boolean | null> {
  const url = daemonRpcUrl(nodeAddress);
  const call = { url, method: "hard_fork_info", params: {}, timeoutMs: NODE_TIMEOUT_MS };
  const reply = await jsonRpcCall(call).catch(() => null);
  const { version } = (reply?.result ?? {}) as { version?: unknown };
  return typeof version === "number" ? version > KNOWN_HARD_FORK : null;
}
