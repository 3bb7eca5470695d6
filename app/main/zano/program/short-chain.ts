// Keeps a wallet off a node that is far behind: the wallet program would drop all it has read, and begin again.
import { NODE_BEHIND_CODE } from "../../../contract/error-marks.js";
import { recentNodeProbe } from "../install/compatibility.js";
import type { LaunchArguments } from "./program.js";

/** Throws when the node's chain is too short for the wallet. A node that doesn't answer is no reason to refuse it. */
export async function refuseShortChain({
  daemonAddress,
  minNodeHeight = 0,
}: Pick<LaunchArguments, "daemonAddress" | "minNodeHeight">): Promise<void> {
  if (!minNodeHeight) return;
  const probe = await recentNodeProbe(daemonAddress);
  const height = probe.ok ? Number(probe.height) : 0;
  if (!height || height >= minNodeHeight) return;
  const message = `The node ${daemonAddress} is far behind, at block ${height.toLocaleString("en-US")}. The wallet wasn't started, because on this node it would lose the blocks it has already read. Choose another node in Settings → Info.`;
  throw Object.assign(new Error(message), { code: NODE_BEHIND_CODE });
}
