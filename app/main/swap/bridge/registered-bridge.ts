import { registerBridge } from "../provider.js";
import { createStablecoinBridge } from "./stablecoin-bridge.js";

/** The application's only one, for those who need more of it than a swap provider has. */
export const stablecoinBridge = createStablecoinBridge();

registerBridge(stablecoinBridge);
