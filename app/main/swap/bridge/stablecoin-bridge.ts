// The stablecoin's own bridge: what it swaps, and at what price.
import { STABLECOIN_SITE_URL } from "../../../bridge/build-settings.js";
import type { SwapProvider } from "../provider.js";
import { createApplicationData } from "./application-data.js";
import { createCoinPlans } from "./coin-plans.js";
import { createCoinSwitches } from "./coin-switches.js";
import { createDepositGas } from "./deposit-gas.js";
import { createEstimates } from "./estimates.js";
import { createEthereumPayouts } from "./ethereum-payout.js";
import { BRIDGE_ID, BRIDGE_NAME } from "./identity.js";
import { createLogos } from "./logos.js";
import { createPayoutRegistry } from "./payout-registry.js";
import { createQuotes } from "./quotes.js";
import { createRates } from "./rates.js";
import { createStablecoinDeposits } from "./stablecoin-deposit.js";
import { createBridgeTransport } from "./transport.js";
import { createTronPayouts } from "./tron-payout.js";
import { verifyZanoAddress } from "./zano-address-check.js";

export interface BridgeOptions {
  fetchImpl?: typeof fetch;
  /** The clock, in epoch milliseconds. */
  now?: () => number;
}

export type StablecoinBridge = ReturnType<typeof createStablecoinBridge>;

/** Holds what the bridge has said for as long as it lives, so the application needs only one. */
export function createStablecoinBridge(options: BridgeOptions = {}) {
  const { now } = options;
  const ask = createBridgeTransport(options);
  const estimates = createEstimates(ask, now);
  const registry = createPayoutRegistry(ask, now);
  const switches = createCoinSwitches(ask, now);
  const coins = createCoinPlans(estimates);
  const ethereum = createEthereumPayouts(estimates, () => registry.expire());
  const tron = createTronPayouts(estimates, now);
  const deposits = createStablecoinDeposits({
    estimates,
    getRates: createRates(ask, now),
    depositGasEstimateEth: createDepositGas(options),
  });

  /** What a provider answers before there is an order. */
  const offers: Omit<SwapProvider, "create" | "payPreflight" | "status"> = {
    id: BRIDGE_ID,
    name: BRIDGE_NAME,
    url: STABLECOIN_SITE_URL,
    ...createQuotes({ registry, switches, coins, ethereum, tron, deposits }),
    payoutAssets: () => registry.payoutAssets(),
    logoDataUrl: createLogos(options),
  };
  return {
    ...offers,
    applicationData: createApplicationData(ask, now),
    verifyZanoAddress: (address: string) => verifyZanoAddress(ask, address),
    ask,
    registry,
    switches,
    coins,
    ethereum,
    tron,
    deposits,
  };
}
