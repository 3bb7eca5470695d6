import { NATIVE_PROVIDER_ID, NATIVE_PROVIDER_NAME } from "../../../contract/native-provider.js";
import type {
  PayPreflightRequest,
  ProviderOrderRequest,
  ProviderStatusRequest,
} from "../../../contract/records/swap-requests.js";
import type { PayVerdict } from "../../../contract/records/swap.js";
import { readPair } from "../pair.js";
import { openBridge, requireBridge, swap2Fetch } from "./sources.js";

/** Returns the provider's reply unchecked. An exchange may send anything, so pages check each field. */
export async function createOrder(request: ProviderOrderRequest): Promise<object> {
  const { provider, amount, withdrawalAddress } = request;
  const pair = readPair(request);
  if (!provider || !pair || !amount || !withdrawalAddress) {
    throw new Error("Missing required fields for swap creation");
  }
  const side = request.side === "receive" ? "receive" : "send";
  if (provider === NATIVE_PROVIDER_ID) {
    const bridge = openBridge();
    if (!bridge) throw new Error(`${NATIVE_PROVIDER_NAME} swaps aren't enabled in this build.`);
    return bridge.create({ ...pair, amount: Number(amount), side, withdrawalAddress });
  }
  return swap2Fetch("/swap/create", {
    method: "POST",
    coin: pair.coinFrom,
    body: {
      provider,
      ...pair,
      amount: String(amount),
      side,
      withdrawalAddress,
      withdrawalExtraId: request.withdrawalExtraId || "",
      refundAddress: request.refundAddress || "",
      refundExtraId: request.refundExtraId || "",
      rateType: request.rateType || "fixed",
    },
  });
}

/** This and `fetchOrderStatus` also work while the bridge takes no new orders. */
export async function checkPayout(request: PayPreflightRequest): Promise<PayVerdict> {
  const pair = readPair(request);
  const amount = Number(request.amount);
  if (!request.provider || !pair || !(amount > 0)) {
    throw new Error("Missing required fields for the payout check");
  }
  // An exchange reports a changed price in the order's status.
  if (request.provider !== NATIVE_PROVIDER_ID) return { ok: true };
  return requireBridge().payPreflight({ ...pair, amount });
}

export async function fetchOrderStatus(request: ProviderStatusRequest): Promise<object> {
  const { provider, id } = request;
  const depositHash = (request.depositHash ?? "").trim();
  if (!provider || !id) throw new Error("Missing provider or id for swap status");
  if (provider === NATIVE_PROVIDER_ID) return requireBridge().status(String(id), depositHash);
  return swap2Fetch("/swap/status", {
    query: { provider, id: String(id), depositHash },
  });
}
