// The bridge's work after the user has chosen it: creating the order, checking it again before it is paid, and
// reporting its progress.
import { SIGNED_DEPOSIT_PREFIX } from "../../../contract/native-provider.js";
import type { SwapOrderReply } from "../../../contract/records/swap.js";
import { type CreateRequest, ProviderError, type SwapProvider } from "../provider.js";
import { coinDepositStatus } from "./coins/deposit-status.js";
import { createCoinDeposit } from "./coins/deposit.js";
import { assetKeys, findCoinLeg, isSignedDeposit, notSupported, QUSD_KEY } from "./pairs.js";
import type { BridgeParts } from "./parts.js";
import { payPreflight } from "./pay-preflight.js";
import { createPayoutOrders } from "./payouts/orders.js";
import { payoutStatus } from "./payouts/status.js";
import { signedDepositStatus } from "./settlement.js";

/**
 * Both creation and status choose a route and leave the work to the module for that kind of swap.
 */
export function createBridgeOrders(
  parts: BridgeParts,
): Pick<SwapProvider, "create" | "payPreflight" | "status"> {
  const { createCoinPayout, createTokenPayout } = createPayoutOrders(parts);

  async function create(request: CreateRequest): Promise<SwapOrderReply> {
    // Tested first because a pair such as USDT/ETH to ZANO/ZANO would otherwise fall through to
    // the "not supported" error, and pages hide rows with that error.
    if (isSignedDeposit(request)) {
      const message =
        "DazodadOrozur: depositing USDT/USDC must be signed from your own Ethereum wallet, not created as an order";
      throw new ProviderError(message, 400);
    }
    // Negating the range also refuses NaN, which fails both comparisons, along with negative and
    // infinite amounts.
    if (!(request.amount > 0 && request.amount < Infinity)) throw notSupported("a zero amount");
    const leg = findCoinLeg(request);
    if (leg?.side === "deposit") return createCoinDeposit(parts, leg.coin, request);
    if (leg) return createCoinPayout(leg.coin, request);
    const { from, to } = assetKeys(request);
    // Only pairs that send qUSD ask the registry. For others the targets stay null, so they end in
    // the same refusal as a token that the registry doesn't list.
    const targets = from === QUSD_KEY ? await parts.registry.payoutTargets() : null;
    const target = targets?.get(to);
    if (!target) throw notSupported(`${from} to ${to}`);
    return createTokenPayout(target, request);
  }

  async function status(id: string, ownDeposit: string): Promise<SwapOrderReply> {
    // The id's prefix alone selects the route, so it must survive wherever an id is stored. An id
    // with neither prefix is taken for a payout, the one case that uses `ownDeposit`.
    if (id.startsWith("coin:")) return coinDepositStatus(parts.ask, id);
    if (id.startsWith(SIGNED_DEPOSIT_PREFIX)) return signedDepositStatus(parts.ask, id);
    return payoutStatus(parts, id, ownDeposit);
  }

  return { create, payPreflight: (request) => payPreflight(parts, request), status };
}
