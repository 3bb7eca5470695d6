/*
 * Decides which pairs the bridge can carry and hands each quote to the pricing code for its
 * family. Both functions test in the same order: coin legs, then payouts from qUSD, then deposits
 * signed on Ethereum. A supported pair can still be refused a quote, because amount, rate type and
 * signing ability are checked only there.
 */
import type { SwapPair, SwapQuote } from "../../../contract/records/swap.js";
import type { QuoteRequest } from "../provider.js";
import { coinQuoteRow } from "./coins/plans.js";
import {
  assetKeys,
  findCoinLeg,
  isSignedDeposit,
  notSupported,
  QUSD_KEY,
  ZANO_PAYOUT_KEY,
} from "./pairs.js";
import type { BridgeParts } from "./parts.js";

/** Each family of pairs is priced in its own way. */
export function createQuotes(parts: BridgeParts) {
  const { registry, switches, coins, ethereum, tron, stablecoins } = parts;

  async function supportsPair(pair: SwapPair): Promise<boolean> {
    const { from, to } = assetKeys(pair);
    const leg = findCoinLeg(pair);
    if (leg) return switches.coinSwitchedOn(leg.coin, leg.side);
    // Coin legs have already returned, so a switched-off coin never falls through to the payout
    // targets.
    if (from === QUSD_KEY) return (await registry.payoutTargets()).has(to);
    return isSignedDeposit(pair);
  }

  async function quote(request: QuoteRequest): Promise<SwapQuote> {
    const { amount, side, rateType, bridgeSigning } = request;
    const { from, to } = assetKeys(request);
    // Written as a positive test so that NaN is refused too, along with zero, negatives and
    // Infinity.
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
      // Tron needs no target, since its estimate request names only the network.
      if (target.chain === "TRON") return tron.tronPayoutQuote(amount, side);
      return ethereum.ethPayoutQuote(target, amount, side);
    }

    if (!isSignedDeposit(request)) throw notSupported(`${from} to ${to}`);
    // A page that can't sign would treat the row as an order with an address to pay to.
    if (!bridgeSigning) throw notSupported("this pair on this app version");
    // The request goes along because the ZANO estimate names the deposited token; the qUSD quote
    // uses one rate for both.
    if (to === ZANO_PAYOUT_KEY) return stablecoins.zanoQuote(request, amount, side);
    return stablecoins.qusdQuote(amount, side);
  }

  return { supportsPair, quote };
}
