// Orders that pay out for qUSD. Each is priced again before there is an address to pay to. A payout to a wrong
// address is lost, and the bridge doesn't check, so the user's address is checked here.
import { isValidTronAddress } from "../../../../contract/coin-address.js";
import { validateAddress } from "../../../../contract/ethereum-address.js";
import type { SwapOrderReply } from "../../../../contract/records/swap.js";
import { type CreateRequest, ProviderError } from "../../provider.js";
import type { Coin } from "../coins/coins.js";
import type { BridgeParts } from "../parts.js";
import { normalizedOrder } from "../replies.js";
import type { PayoutTarget } from "./registry.js";
import { initiateRoute, type RouteDestination, routeOrderId } from "./route.js";

/**
 * Creates payout orders for tokens and coins, and checks the address that each one pays to. An
 * order goes through address, price and route in that order, and whatever throws on the way leaves
 * no route behind. The qUSD amount from the pricing step is passed on to the shared helper that
 * opens the route, which also notes it for matching a deposit to the order later. The address
 * helpers return the form that is sent to the bridge, or throw an error with status 400 that the
 * user can act on.
 */
type Wish = Pick<CreateRequest, "amount" | "side" | "withdrawalAddress">;

interface Price {
  /** In qUSD. */
  amount: number;
  /**
   * Counted in the token that the user receives.
   */
  amountTo: number;
  /** Only on Tron. */
  fee?: { bridgeFee: number; minQusd: number };
}

const fresh = true;

export function createPayoutOrders(parts: BridgeParts) {
  const { ask, now, switches, coins, ethereum, tron, orderDeposits } = parts;

  async function createTokenPayout(target: PayoutTarget, wish: Wish): Promise<SwapOrderReply> {
    const { symbol, chain, address } = target;
    const destinationAccount = tokenPayoutAddress(target, wish.withdrawalAddress);
    const isTron = chain === "TRON";
    // The Tron fee is taken out here because the reply shows it under other names, and in raw.
    const { fee, ...amounts } = await (isTron ? priceOnTron(wish) : priceOnEthereum(target, wish));
    const destination = {
      destinationChain: chain,
      destinationAccount,
      destinationAsset: isTron ? address : address.toLowerCase(),
    };
    // This is the priced qUSD amount and not wish.amount, which is in the token when the user
    // fixed the payout.
    const order = await openOrder(destination, symbol, amounts.amount);
    return {
      ...order,
      ...amounts,
      ...(fee && { bridgeFee: fee.bridgeFee, bridgeFeeAsset: "USDT" }),
      raw: { ...order.raw, ...fee },
    };
  }

  async function createCoinPayout(coin: Coin, wish: Wish): Promise<SwapOrderReply> {
    const { symbol, network } = coin;
    const destinationAccount = coinPayoutAddress(coin, wish.withdrawalAddress);
    // A closed coin fails here, before any estimate or route is requested for it.
    await switches.requireCoinOpen(coin, "payout");
    const { amount, side } = wish;
    const plan = await coins.planCoin(coin, "payout", { amount, swapSide: side, fresh });
    const destination = {
      destinationChain: network,
      destinationAccount,
      destinationAsset: symbol,
    };
    return {
      ...(await openOrder(destination, symbol, plan.amountIn)),
      amountTo: plan.estimate.estimatedOutput,
      payoutAsset: symbol,
    };
  }

  async function priceOnTron({ amount: given, side }: Wish): Promise<Price> {
    const amount = side === "send" ? given : await tron.tronDepositForPayout(given, { fresh });
    // The estimate is made for the deposit on both sides, so amountTo is what this deposit yields,
    // even where the user named a payout.
    const estimate = await tron.guardTronPayout(amount, { fresh });
    const { estimatedOutput, bridgeFee, minQusd } = estimate;
    return { amount, amountTo: estimatedOutput, fee: { bridgeFee, minQusd } };
  }

  async function priceOnEthereum(target: PayoutTarget, { amount, side }: Wish): Promise<Price> {
    const { amountIn, estimate } =
      side === "send"
        ? {
            amountIn: amount,
            estimate: await ethereum.ethPayoutEstimate(target, amount, { fresh }),
          }
        : await ethereum.ethDepositForPayout(target, amount, { fresh });
    return { amount: amountIn, amountTo: estimate.estimatedOutput };
  }

  async function openOrder(
    destination: RouteDestination,
    symbol: string,
    amount: number,
  ): Promise<SwapOrderReply> {
    const route = await initiateRoute(ask, destination, now);
    const { paymentId, integratedAddress, createdAt } = route;
    // The id holds the payment id, the creation time and any earlier deposit, so two orders on one
    // route can be told apart.
    const id = routeOrderId(route);
    // Orders to the same account can share a route, and then the amount decides. With orders for
    // 50 and 80 qUSD open, a deposit of 80 isn't given to the first one, even if that is checked
    // first. A failure to save is only logged, so the user still gets the order.
    orderDeposits.awaitDeposit(id, amount);
    return normalizedOrder({
      id,
      status: "waiting",
      amount,
      depositAddress: integratedAddress,
      payoutAddress: destination.destinationAccount,
      raw: {
        paymentId,
        createdAt,
        destinationChain: destination.destinationChain,
        destinationAsset: symbol,
      },
    });
  }

  return { createTokenPayout, createCoinPayout };
}

/** Returns the address in the bridge's format. Throws with the reason if it is invalid. */
function tokenPayoutAddress({ symbol, chain }: PayoutTarget, given: string): string {
  const address = requireAddress(given);
  if (chain === "TRON") {
    // Tron addresses are case-sensitive, so this one is returned as typed, apart from the trimmed
    // spaces.
    if (isValidTronAddress(address)) return address;
    throw wrongAddress({ name: "Tron", payoutHint: "T", symbol });
  }
  const verdict = validateAddress(address);
  // Upper and lower case in an Ethereum address carry only a checksum, but the bridge compares
  // accounts case-sensitively. One spelling keeps the same account from looking like two.
  if (verdict.ok) return verdict.address.toLowerCase();
  throw new ProviderError(verdict.reason, 400);
}

function coinPayoutAddress(coin: Coin, given: string): string {
  const address = requireAddress(given);
  if (coin.isPayoutAddress(address)) return address;
  throw wrongAddress(coin);
}

function requireAddress(given: string): string {
  // Pasted addresses often bring spaces along. Input of nothing but spaces counts as missing.
  const address = given.trim();
  if (address) return address;
  throw new ProviderError("DazodadOrozur: a payout address is required", 400);
}

/**
 * Returns the error instead of throwing it, so that the callers' own throw ends their code path
 * for the compiler too. A Coin fits the parameter as it is, while Tron passes its name and hint
 * along with the token's symbol.
 */
function wrongAddress(network: { name: string; payoutHint: string; symbol: string }) {
  const { name, payoutHint, symbol } = network;
  const fault = `That isn't a valid ${name} address (it should start with ${payoutHint}).`;
  return new ProviderError(`${fault} ${symbol} sent to a wrong address can't be recovered.`, 400);
}
