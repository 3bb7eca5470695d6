/*
 * Builds the bridge's working parts once and wires them together for quotes, orders and the check
 * before payment. They share one transport and one clock, so requests take the same route and
 * cached answers age by the same time.
 */
import { createCoinPlans } from "./coins/plans.js";
import { createCoinSwitches } from "./coins/switches.js";
import { createEstimates } from "./estimates.js";
import { createEthereumPayouts } from "./payouts/ethereum.js";
import { createOrderDeposits } from "./payouts/order-deposits.js";
import { createPayoutRegistry } from "./payouts/registry.js";
import { createTronPayouts } from "./payouts/tron.js";
import { createDepositGas } from "./stablecoins/deposit-gas.js";
import { createStablecoinQuotes } from "./stablecoins/quotes.js";
import { createRates } from "./stablecoins/rates.js";
import { createBridgeTransport } from "./transport.js";

export interface BridgeOptions {
  fetchImpl?: typeof fetch;
  /** The clock, in epoch milliseconds. */
  now?: () => number;
}

export type BridgeParts = ReturnType<typeof createBridgeParts>;

/** The parts that quotes and orders are made from. They cache the bridge's answers. */
export function createBridgeParts(options: BridgeOptions) {
  const { now = Date.now } = options;
  const ask = createBridgeTransport(options);
  // Coins, Ethereum, Tron and stablecoins share this one cache, so keys must differ between kinds
  // of pairs, as the "COIN/" prefix ensures for coins.
  const estimates = createEstimates(ask, now);
  // Ethereum payouts get a callback that expires this same instance, which orders and the payment
  // check read too.
  const registry = createPayoutRegistry(ask, now);
  return {
    now,
    ask,
    registry,
    switches: createCoinSwitches(ask, now),
    coins: createCoinPlans(estimates),
    ethereum: createEthereumPayouts(estimates, () => registry.expire()),
    orderDeposits: createOrderDeposits(),
    tron: createTronPayouts(estimates, now),
    stablecoins: createStablecoinQuotes({
      estimates,
      getRates: createRates(ask, now),
      depositGasEstimateEth: createDepositGas(now),
    }),
  };
}
