// The progress of a payout for qUSD. If a swap fails after the qUSD have arrived, only the operator can fix it,
// so the user gets a reference to give to support.
import { NATIVE_PROVIDER_SITE, NO_SEED_NEEDED_TEXT } from "../../../../contract/native-provider.js";
import type { SwapOrderReply } from "../../../../contract/records/swap.js";
import { ProviderError } from "../../provider.js";
import { asCode, asText, isRecord, num } from "../../read-values.js";
import { QUSD_DECIMALS } from "../amounts.js";
import { type Coin, coinByChain } from "../coins/coins.js";
import type { BridgeParts } from "../parts.js";
import { mapSessionStatus } from "../progress.js";
import { explorerForChain, normalizedOrder } from "../replies.js";
import { type AskBridge, envelopePayload } from "../transport.js";
import { listDeposits, readRouteOrderId, type RouteDeposit } from "./route.js";

/** The statuses of coin payouts that the operator completes by hand. */
const COIN_MANUAL_STATUSES = [40, 41, 77];
/** The decimals of `deliveredAmount`, whatever the token itself has. */
const DELIVERED_DECIMALS = 6;

/** `id` is that of an order for a route. `ownDeposit` is the payment that this wallet made for it, or "". */
export async function payoutStatus(
  parts: BridgeParts,
  id: string,
  ownDeposit: string,
): Promise<SwapOrderReply> {
  const route = readRouteOrderId(id);
  if (!route.paymentId) throw new ProviderError("DazodadOrozur: missing payment id", 400);
  const listed = await listDeposits(parts.ask, route);
  const earlier = listed.findIndex(({ depositTxId }) => depositTxId === route.earlierDeposit);
  const arrived = listed.slice(earlier + 1).map(({ depositTxId, depositAmount }) => {
    return { depositTxId, amount: toQusd(depositAmount) };
  });
  const depositHash = parts.orderDeposits.findOrderDeposit(id, { ownDeposit, arrived });
  const deposit = listed.find(({ depositTxId }) => depositTxId === depositHash);
  if (!deposit) return normalizedOrder({ id, status: "waiting" });
  const session = await fetchSession(parts.ask, deposit);

  const chain = asText(session.destinationChain).toUpperCase() || "ETHEREUM";
  const coin = coinByChain(chain);
  const amount = toQusd(session.depositAmount);
  const delivered = num(session.deliveredAmount);
  // "<HIDDEN>" stands for an id that the bridge keeps to itself.
  const payoutHash = asCode(session.counterChainTxId, 66);
  const failureMessage = findFailure(session.status, chain, coin);
  return normalizedOrder({
    id,
    status: failureMessage ? "failed" : mapSessionStatus(session.status),
    amount,
    amountTo: coin
      ? await coinDeliveredAmount(parts, coin, { delivered, qusd: amount })
      : delivered / 10 ** DELIVERED_DECIMALS,
    depositHash,
    payoutHash,
    explorerUrl: explorerForChain(chain, payoutHash) || explorerForChain("ZANO", depositHash),
    ...(failureMessage && { failureMessage, supportRef: depositHash }),
    raw: session,
  });
}

function toQusd(depositAmount: unknown): number {
  return num(depositAmount) / 10 ** QUSD_DECIMALS;
}

async function fetchSession(
  ask: AskBridge,
  deposit: RouteDeposit,
): Promise<Record<string, unknown>> {
  const { depositTxId } = deposit;
  const details = await ask(`/swap-session/${encodeURIComponent(depositTxId)}`);
  const { payload } = envelopePayload(details, "swap-session");
  const session = isRecord(payload) ? payload : deposit;
  const named = asText(session.depositTxId);
  if (!named || named === depositTxId) return session;
  throw new ProviderError("DazodadOrozur returned the record of another deposit", 502);
}

/** "" if the payout hasn't failed. */
function findFailure(status: unknown, chain: string, coin: Coin | undefined): string {
  const state = `(bridge status ${num(status)})`;
  const ask = `contact DazodadOrozur support (${NATIVE_PROVIDER_SITE}). ${NO_SEED_NEEDED_TEXT} Quote this deposit ID:`;
  if (coin && COIN_MANUAL_STATUSES.includes(num(status))) {
    return (
      `The ${coin.name} payout couldn't be completed automatically, so DazodadOrozur will finish it by hand ${state}. ` +
      `Your qUSD was received — if the ${coin.symbol} hasn't arrived, ${ask}`
    );
  }
  if (mapSessionStatus(status) !== "failed") return "";
  const network = coin?.name ?? (chain === "TRON" ? "Tron" : "");
  const payout = network ? `The ${network} payout` : "The payout";
  return `${payout} could not be completed ${state}. Your qUSD was received by the bridge — ${ask}`;
}

/**
 * The bridge counts some coin payouts in millionths and others in the coin's smallest unit. What the qUSD would
 * buy now shows which one it is. Returns 0 if it doesn't.
 */
async function coinDeliveredAmount(
  { coins }: BridgeParts,
  coin: Coin,
  { delivered, qusd }: { delivered: number; qusd: number },
): Promise<number> {
  if (!(delivered > 0 && qusd > 0)) return 0;
  const estimate = await coins.coinEstimate(coin, "payout", qusd).catch(() => null);
  if (!estimate) return 0;
  const expected = estimate.estimatedOutput;
  const readings = [coin.decimals, DELIVERED_DECIMALS].map(
    (decimals) => delivered / 10 ** decimals,
  );
  return readings.find((amount) => amount >= expected / 2 && amount <= expected * 2) ?? 0;
}
