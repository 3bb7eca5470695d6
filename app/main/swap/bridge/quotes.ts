import type { SwapPair, SwapQuote } from "../../../bridge/records/swap.js";
import type { QuoteRequest } from "../provider.js";
import { assetKeys, DEPOSITABLE, QUSD_KEY, ZANO_PAYOUT_KEY } from "./asset-keys.js";
import { type createCoinPlans, coinQuoteRow } from "./coin-plans.js";
import type { createCoinSwitches } from "./coin-switches.js";
import { type Coin, coinByKey, type CoinSide } from "./coins.js";
import type { createEthereumPayouts } from "./ethereum-payout.js";
import type { createPayoutRegistry } from "./payout-registry.js";
import { notSupported } from "./refusals.js";
import type { createStablecoinDeposits } from "./stablecoin-deposit.js";
import type { createTronPayouts } from "./tron-payout.js";

/** The families of pairs that the bridge carries, each priced in its own way. */
interface QuoteSources {
  registry: ReturnType<typeof createPayoutRegistry>;
  switches: ReturnType<typeof createCoinSwitches>;
  coins: ReturnType<typeof createCoinPlans>;
  ethereum: ReturnType<typeof createEthereumPayouts>;
  tron: ReturnType<typeof createTronPayouts>;
  deposits: ReturnType<typeof createStablecoinDeposits>;
}

export function createQuotes(sources: QuoteSources) {
  const { registry, switches, coins, ethereum, tron, deposits } = sources;

  async function supportsPair(pair: SwapPair): Promise<boolean> {
    const { from, to } = assetKeys(pair);
    const leg = findCoinLeg(pair);
    if (leg) return switches.coinSwitchedOn(leg.coin, leg.side);
    if (from === QUSD_KEY) return (await registry.payoutTargets()).has(to);
    return DEPOSITABLE.has(from) && (to === QUSD_KEY || to === ZANO_PAYOUT_KEY);
  }

  async function quote(request: QuoteRequest): Promise<SwapQuote> {
    const { amount, side, rateType, bridgeSigning } = request;
    const { from, to } = assetKeys(request);
    if (!(amount > 0 && amount < Infinity)) throw notSupported("a zero amount");
    if (rateType === "fixed") throw notSupported("fixed-rate quoting");

    const leg = findCoinLeg(request);
    if (leg) {
      const isOn = await switches.coinSwitchedOn(leg.coin, leg.side);
      if (!isOn) throw notSupported(`${from} to ${to} right now`);
      return coinQuoteRow(await coins.planCoin(leg.coin, leg.side, { amount, swapSide: side }));
    }

    if (from === QUSD_KEY) {
      const target = (await registry.payoutTargets()).get(to);
      if (!target) throw notSupported(`${from} to ${to}`);
      if (target.chain === "TRON") return tron.tronPayoutQuote(amount, side);
      return ethereum.ethPayoutQuote(target, amount, side);
    }

    if (!(await supportsPair(request))) throw notSupported(`${from} to ${to}`);
    // Without a signer, the page would take the row for an order with an address to pay to.
    if (!bridgeSigning) throw notSupported("this pair on this app version");
    if (to === ZANO_PAYOUT_KEY) return deposits.zanoQuote(request, amount, side);
    return deposits.qusdQuote(amount, side);
  }

  return { supportsPair, quote };
}

/** Undefined for a pair without one of the bridge's own coins. */
export function findCoinLeg(pair: SwapPair): { coin: Coin; side: CoinSide } | undefined {
  const { from, to } = assetKeys(pair);
  const side = to === QUSD_KEY ? "deposit" : "payout";
  if (side === "payout" && from !== QUSD_KEY) return undefined;
  const coin = coinByKey(side === "deposit" ? from : to);
  return coin && { coin, side };
}
