/*
 * Builds the saved order that tests start from, a swap of BTC for ETH awaiting its deposit.
 * `changes` replaces whole top-level fields, so a new `envelope` or `deposit` isn't merged with
 * the sample's.
 */
import type { SwapOrder } from "../../../../app/renderer/lib/swap/order/order.js";

export const ADDRESS = "bc1qw508d6qejxtdg4y5r3zarvary0c5xw7kv8f3t4";
export const PAYOUT = "0x52908400098527886e0f7030069857d2e4169ee7";
/**
 * Fixed, so that the sample doesn't depend on when a test runs.
 */
export const CREATED_AT = 1_800_000_000_000;
export const BTC = { coin: "BTC", network: "BTC", ticker: "BTC", decimals: 8 };

/** A saved order that a Bitcoin wallet has to pay. */
export function sampleOrder(changes: Partial<SwapOrder> = {}): SwapOrder {
  // Spread into both the order and its deposit, so the two name the same pair.
  const pair = { coinFrom: "BTC", networkFrom: "BTC", coinTo: "ETH", networkTo: "ETH" };
  return {
    txId: "a1",
    provider: "exolix",
    direction: "out",
    ...pair,
    status: "waiting",
    startedAt: CREATED_AT,
    envelope: { id: "a1", depositAddress: ADDRESS, amount: "0.5", payoutAddress: PAYOUT },
    deposit: {
      address: ADDRESS,
      extraId: "",
      amount: "0.5",
      altAddress: "",
      uri: "",
      notice: "",
      ...pair,
      expiresAt: 0,
      payoutAddress: PAYOUT,
    },
    ...changes,
  };
}
