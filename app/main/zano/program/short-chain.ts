// Keeps a wallet off a node that is far behind, where it would show nothing new.
import { NODE_BEHIND_CODE } from "../../../contract/error-marks.js";
import { recentNodeProbe } from "../install/compatibility.js";

/** Throws when the node's chain is too short for the wallet. A node that doesn't answer is no reason to refuse it. */
export async function refuseShortChain({
  daemonAddress,
  minNodeHeight = 0,
}: {
  daemonAddress: string;
  minNodeHeight?: number;
}): Promise<void> {
  if (!minNodeHeight) return;
  const probe = await recentNodeProbe(daemonAddress);
  const height = probe.ok ? Number(probe.height) : 0;
  if (!height || height >= minNodeHeight) return;
  const message = `The node ${daemonAddress} is far behind, at block ${height.toLocaleString("en-US")}. The wallet wasn't started, because it would find nothing new on this node. Choose another node in Settings → Info.`;
  throw Object.assign(new Error(message), { code: NODE_BEHIND_CODE });
}
