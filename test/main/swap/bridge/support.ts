import { after } from "node:test";
import { startStablecoinBridge } from "../../../../peers/stablecoin-bridge/index.js";

export type BridgeStandIn = Awaited<ReturnType<typeof startStablecoinBridge>>;

/** For one test file. */
export async function openStandIn(): Promise<BridgeStandIn> {
  const bridge = await startStablecoinBridge();
  after(() => bridge.stop());
  return bridge;
}
