// What the bridge does once the user has chosen it: makes his order, looks at it again before it is paid, and
// tells how far it is. Nothing is kept here; an order's id is enough to find it again.
import { SIGNED_DEPOSIT_PREFIX } from "../../../bridge/native-provider.js";
import type { SwapOrderReply } from "../../../bridge/records/swap.js";
import { type CreateRequest, ProviderError, type SwapProvider } from "../provider.js";
import { assetKeys, DEPOSITABLE, QUSD_KEY, ZANO_PAYOUT_KEY } from "./asset-keys.js";
import { coinDepositStatus } from "./coin-deposit-status.js";
import { createCoinDeposit } from "./coin-deposit.js";
import { payPreflight } from "./pay-preflight.js";
import { createPayoutOrders } from "./payout-orders.js";
import { payoutStatus } from "./payout-status.js";
import { findCoinLeg } from "./quotes.js";
import { notSupported } from "./refusals.js";
import { signedDepositStatus } from "./settlement.js";
import type { StablecoinBridge } from "./stablecoin-bridge.js";

export function createBridgeOrders(
  bridge: StablecoinBridge,
  now: () => number = Date.now,
): Pick<SwapProvider, "create" | "payPreflight" | "status"> {
  const { createCoinPayout, createTokenPayout } = createPayoutOrders(bridge, now);

  async function create(request: CreateRequest): Promise<SwapOrderReply> {
    const { from, to } = assetKeys(request);
    if (DEPOSITABLE.has(from) && (to === QUSD_KEY || to === ZANO_PAYOUT_KEY)) {
      const message =
        "DazodadOrozur: depositing USDT/USDC must be signed from your own Ethereum wallet, not created as an order";
      throw new ProviderError(message, 400);
    }
    if (!(request.amount > 0 && request.amount < Infinity)) throw notSupported("a zero amount");
    const leg = findCoinLeg(request);
    if (leg?.side === "deposit") return createCoinDeposit(bridge, leg.coin, request);
    if (leg) return createCoinPayout(leg.coin, request);
    const targets = from === QUSD_KEY ? await bridge.registry.payoutTargets() : null;
    const target = targets?.get(to);
    if (!target) throw notSupported(`${from} to ${to}`);
    return createTokenPayout(target, request);
  }

  async function status(id: string): Promise<SwapOrderReply> {
    if (id.startsWith("coin:")) return coinDepositStatus(bridge.ask, id);
    if (id.startsWith(SIGNED_DEPOSIT_PREFIX)) return signedDepositStatus(bridge.ask, id);
    return payoutStatus(bridge, id);
  }

  return { create, payPreflight: (request) => payPreflight(bridge, request), status };
}
