import { getLiveProgram } from "../program/program.js";
import { jsonRpcCall } from "../rpc/calls.js";
import { daemonRpcUrl } from "../rpc/daemon-url.js";

const NODE_TIMEOUT_MS = 6_000;

/** How many blocks there are, by the node that the wallet program uses; null when that doesn't answer. */
export async function readNodeHeight(): Promise<number | null> {
  const program = getLiveProgram();
  if (!program) return null;
  const url = daemonRpcUrl(program.link.address);
  const call = { url, method: "get_info", params: {}, timeoutMs: NODE_TIMEOUT_MS };
  const reply = await jsonRpcCall(call).catch(() => null);
  const { height = 0, target_height: target = 0 } = (reply?.result ?? {}) as {
    height?: number;
    /** Of a node that still reads the chain itself. */
    target_height?: number;
  };
  return Math.max(height, target) || null;
}
