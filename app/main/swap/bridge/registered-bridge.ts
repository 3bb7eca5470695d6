import { registerBridge } from "../provider.js";
import { createStablecoinBridge } from "./stablecoin-bridge.js";

/** The application's only instance, for callers that need more than a swap provider offers. */
export const stablecoinBridge = createStablecoinBridge();

registerBridge(stablecoinBridge);
