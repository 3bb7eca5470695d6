// Orders that pay out for qUSD. Each is priced anew before there is an address to pay to.
import type { SwapOrderReply } from "../../../bridge/records/swap.js";
import type { CreateRequest } from "../provider.js";
import type { Coin } from "./coins.js";
import { orderReply } from "./order-reply.js";
import { coinPayoutAddress, tokenPayoutAddress } from "./payout-address.js";
import type { PayoutTarget } from "./payout-registry.js";
import type { StablecoinBridge } from "./stablecoin-bridge.js";
import { initiateRoute, type RouteDestination, routeOrderId } from "./swap-route.js";

/**
 * Turns the wish for a payout into an order with a deposit address, for tokens and for coins. Both
 * paths check the user's address first, then settle the amounts, and request a route last, so a
 * bad address or a failed price ends the call before a route exists. Token prices come from a Tron
 * or an Ethereum helper in one common shape, coin prices from a plan. One shared helper opens the
 * route and builds the basic reply, to which each path adds its amounts.
 */
type Wish = Pick<CreateRequest, "amount" | "side" | "withdrawalAddress">;

interface Price {
  /** In qUSD. */
  amount: number;
  /**
   * In units of the token that is paid out.
   */
  amountTo: number;
  /** Only on Tron. */
  fee?: { bridgeFee: number; minQusd: number };
}

const fresh = true;

export function createPayoutOrders(bridge: StablecoinBridge, now: () => number) {
  const { ask, switches, coins, ethereum, tron } = bridge;

  async function createTokenPayout(target: PayoutTarget, wish: Wish): Promise<SwapOrderReply> {
    const { symbol, chain, address } = target;
    const destinationAccount = tokenPayoutAddress(target, wish.withdrawalAddress);
    const isTron = chain === "TRON";
    // The fee is split off so that spreading the amounts into the reply adds just amount and
    // amountTo. On Ethereum it is undefined.
    const { fee, ...amounts } = await (isTron ? priceOnTron(wish) : priceOnEthereum(target, wish));
    const destination = {
      destinationChain: chain,
      destinationAccount,
      destinationAsset: isTron ? address : address.toLowerCase(),
    };
    const order = await openOrder(destination, symbol);
    // raw is merged by hand, because one that held only the fee would replace the order's payment
    // id and creation time.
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
    await switches.requireCoinOpen(coin, "payout");
    const { amount, side } = wish;
    const plan = await coins.planCoin(coin, "payout", { amount, swapSide: side, fresh });
    const destination = {
      destinationChain: network,
      destinationAccount,
      destinationAsset: symbol,
    };
    return {
      ...(await openOrder(destination, symbol)),
      amount: plan.amountIn,
      amountTo: plan.estimate.estimatedOutput,
      payoutAsset: symbol,
    };
  }

  async function priceOnTron({ amount: given, side }: Wish): Promise<Price> {
    // For "send" the given amount is already qUSD. Otherwise it is the wanted payout, and the
    // deposit for it has to be found first.
    const amount = side === "send" ? given : await tron.tronDepositForPayout(given, { fresh });
    const estimate = await tron.guardTronPayout(amount, { fresh });
    const { estimatedOutput, bridgeFee, minQusd } = estimate;
    return { amount, amountTo: estimatedOutput, fee: { bridgeFee, minQusd } };
  }

  async function priceOnEthereum(target: PayoutTarget, { amount, side }: Wish): Promise<Price> {
    // The solver returns a deposit together with its estimate. For "send" the same pair is put
    // together here, so that one return serves both sides.
    const { amountIn, estimate } =
      side === "send"
        ? {
            amountIn: amount,
            estimate: await ethereum.ethPayoutEstimate(target, amount, { fresh }),
          }
        : await ethereum.ethDepositForPayout(target, amount, { fresh });
    return { amount: amountIn, amountTo: estimate.estimatedOutput };
  }

  async function openOrder(destination: RouteDestination, symbol: string): Promise<SwapOrderReply> {
    const route = await initiateRoute(ask, destination, now);
    const { paymentId, integratedAddress, createdAt } = route;
    return orderReply({
      id: routeOrderId(route),
      status: "waiting",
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
