// A route through the bridge: qUSD that arrive at its address are paid out to the account that it was created
// for.
import { QUSD_ASSET_ID } from "../../../../contract/zano-assets.js";
import { decodeZanoAddress } from "../../../addresses/cn-address.js";
import { ProviderError } from "../../provider.js";
import { asCode, asRecord, asText, isRecord, num } from "../../read-values.js";
import { type AskBridge, envelopePayload } from "../transport.js";

/** If the computer's clock is ahead, a deposit made right after the order would otherwise be missed. */
const CLOCK_MARGIN_MS = 10 * 60_000;

export interface RouteDestination {
  /** The bridge's name for the network. */
  destinationChain: string;
  /** The bridge compares it case-sensitively. */
  destinationAccount: string;
  /** A token's contract, or a coin's symbol. */
  destinationAsset: string;
}

export interface SwapRoute {
  paymentId: string;
  /** A Zano address. The payment id in it tells the bridge which route was paid. */
  integratedAddress: string;
  /** By the computer's clock, from just before the route was requested. */
  createdAt: number;
  /** The last deposit on the route before this order, or "": an account may get the same route again. */
  earlierDeposit: string;
}

export type RouteDeposit = Record<string, unknown> & { depositTxId: string };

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
  const paymentId = asCode(answer.paymentId);
  const integratedAddress = asText(answer.integratedAddress);
  if (!paymentId || !decodeZanoAddress(integratedAddress)?.paymentId) {
    throw new ProviderError("DazodadOrozur did not return a deposit address", 502, answer);
  }
  // Most routes are new, so a failure here is no reason to withhold the order from the user.
  const earlier = await listDeposits(ask, { paymentId, createdAt }).catch(() => []);
  const earlierDeposit = earlier.at(-1)?.depositTxId ?? "";
  return { paymentId, integratedAddress, createdAt, earlierDeposit };
}

/** Returns what has arrived on a route, oldest first, with the bridge's own fields. */
export async function listDeposits(
  ask: AskBridge,
  { paymentId, createdAt }: Pick<SwapRoute, "paymentId" | "createdAt">,
): Promise<RouteDeposit[]> {
  const query = createdAt > 0 ? `?after=${createdAt - CLOCK_MARGIN_MS}` : "";
  const answer = await ask(`/swap-route/${encodeURIComponent(paymentId)}${query}`);
  const { swapSessions } = envelopePayload(answer, "swap-route");
  if (!isRecord(answer.json)) {
    // A captive portal's login page mustn't read as a route without deposits.
    throw new ProviderError("DazodadOrozur returned an unreadable swap route", 502);
  }
  const sessions: unknown[] = Array.isArray(swapSessions) ? swapSessions : [];
  return sessions
    .map((session) => ({
      ...asRecord(session),
      depositTxId: asCode(asRecord(session).depositTxId),
    }))
    .filter(({ depositTxId }) => depositTxId !== "");
}

/**
 * The id by which saved orders are tracked. The time and the earlier deposit in it tell this order's deposit
 * from older ones.
 */
export function routeOrderId({ paymentId, createdAt, earlierDeposit }: SwapRoute): string {
  return `${paymentId}|${createdAt}${earlierDeposit && `|${earlierDeposit}`}`;
}

export function readRouteOrderId(id: string): Omit<SwapRoute, "integratedAddress"> {
  const [paymentId = "", createdAt, earlierDeposit = ""] = id.split("|");
  return { paymentId, createdAt: num(createdAt), earlierDeposit };
}
