// The stablecoin's own bridge as a swap provider: qUSD for tokens on Ethereum or Tron (`payouts`), USDT and
// USDC for qUSD or ZANO (`stablecoins`), and three coins to and from qUSD (`coins`).
import { STABLECOIN_SITE_URL } from "../../../contract/build-settings.js";
import { NATIVE_PROVIDER_ID, NATIVE_PROVIDER_NAME } from "../../../contract/native-provider.js";
import type { SwapProvider } from "../provider.js";
import { createLogos } from "./logos.js";
import { createBridgeOrders } from "./orders.js";
import { type BridgeOptions, createBridgeParts } from "./parts.js";
import { createQuotes } from "./quotes.js";
import { createApplicationData } from "./stablecoins/application-data.js";
import { verifyZanoAddress } from "./zano-address-check.js";

/** The application shares the one instance in `registered-bridge.ts`. */
export function createStablecoinBridge(options: BridgeOptions = {}) {
  const parts = createBridgeParts(options);
  const { ask, now, registry } = parts;
  const provider: SwapProvider = {
    id: NATIVE_PROVIDER_ID,
    name: NATIVE_PROVIDER_NAME,
    url: STABLECOIN_SITE_URL,
    ...createQuotes(parts),
    ...createBridgeOrders(parts),
    payoutAssets: () => registry.payoutAssets(),
    logoDataUrl: createLogos(options),
  };
  return {
    ...provider,
    /** This and `verifyZanoAddress` are for deposits signed on Ethereum. */
    applicationData: createApplicationData(ask, now),
    verifyZanoAddress: (address: string) => verifyZanoAddress(ask, address),
  };
}
