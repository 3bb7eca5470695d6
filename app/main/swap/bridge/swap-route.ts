// A way through the bridge: qUSD that arrive at its address are paid out at the account that it was made for.
import { QUSD_ASSET_ID } from "../../../bridge/zano-assets.js";
import { decodeZanoAddress } from "../../addresses/cn-address.js";
import { ProviderError } from "../provider.js";
import { asText } from "./read-values.js";
import { type AskBridge, envelopePayload } from "./transport.js";

export interface RouteDestination {
  /** The bridge's name of the network. */
  destinationChain: string;
  /** The bridge compares it letter by letter. */
  destinationAccount: string;
  /** A token's contract, or a coin's symbol. */
  destinationAsset: string;
}

export interface SwapRoute {
  paymentId: string;
  /** On Zano; the payment id in it tells the bridge which route was paid. */
  integratedAddress: string;
  /** By our own clock, from before the route was asked for. */
  createdAt: number;
}

export async function initiateRoute(
  ask: AskBridge,
  destination: RouteDestination,
  now: () => number,
): Promise<SwapRoute> {
  const createdAt = now();
  const body = { ...destination, sourceAsset: QUSD_ASSET_ID };
  const answer = envelopePayload(
    await ask("/initiate-swap-route", { body }),
    "initiate-swap-route",
  );
  const paymentId = asText(answer.paymentId);
  const integratedAddress = asText(answer.integratedAddress);
  if (paymentId && decodeZanoAddress(integratedAddress)?.paymentId) {
    return { paymentId, integratedAddress, createdAt };
  }
  throw new ProviderError("DazodadOrozur did not return a deposit address", 502, answer);
}

/** Saved orders are followed by it. The time tells deposits apart where a route is used again. */
export function routeOrderId({ paymentId, createdAt }: SwapRoute): string {
  return `${paymentId}|${createdAt}`;
}
