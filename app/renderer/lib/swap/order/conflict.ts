// A provider that names another deposit, or another account to pay out to, than when the order was created.
import { exceedsBy, plainDecimal } from "../amounts.js";
import { serviceName } from "../provider-names.js";
import { clipText, readCode, readStatus, readText, showText } from "../read-values.js";
import type { TypedSwapReply } from "../typed-reply.js";
import { recordedDeposit } from "./deposit.js";
import type { ConflictField, SwapOrder } from "./order.js";
import { isPastPaying } from "./payment-state.js";
import { isSameAddress, isSamePayoutAccount } from "./same-account.js";
import { orderIdText, validTxHash } from "./tx-ids.js";

type IsSame = (one: string, other: string) => boolean;

/** Providers shorten an amount, or let it pass through floating point. */
const SAME_AMOUNT_PPM = 1;
const isSameAmount: IsSame = (one, other) =>
  !exceedsBy(one, other, SAME_AMOUNT_PPM) && !exceedsBy(other, one, SAME_AMOUNT_PPM);
const isSameText: IsSame = (one, other) => one === other;

/** What is compared, and its word for the user. */
const DETAILS = {
  depositAddress: { word: "deposit address", isSame: isSameAddress },
  depositExtraId: { word: "memo", isSame: isSameText },
  depositAltAddress: { word: "deposit address", isSame: isSameAddress },
  depositUri: { word: "payment link", isSame: isSameText },
  amount: { word: "amount", isSame: isSameAmount },
  coinFrom: { word: "asset", isSame: isSameText },
  networkFrom: { word: "network", isSame: isSameText },
  coinTo: { word: "asset", isSame: isSameText },
  networkTo: { word: "network", isSame: isSameText },
  payoutAddress: { word: "payout address", isSame: isSamePayoutAccount },
};
type Detail = keyof typeof DETAILS;
type Details = Record<Detail, string>;

/** Where a reply names something else than the order has. */
export function findDifferences(order: SwapOrder, reply: TypedSwapReply): ConflictField[] {
  const expected = readExpected(order);
  const got = readNamed(order, reply);
  return (Object.keys(DETAILS) as Detail[])
    .filter((field) => got[field] && !DETAILS[field].isSame(got[field], expected[field]))
    .map((field) => ({
      field,
      expected: clipText(expected[field]),
      got: clipText(got[field]),
    }));
}

/** For the card of an order with a conflict. */
export function conflictText(order: SwapOrder): string {
  const entries = (order.depositConflict?.fields ?? [])
    .filter(({ field }) => Object.hasOwn(DETAILS, field))
    .map(({ field, expected, got }) => ({
      isPayout: field === "payoutAddress",
      word: DETAILS[field as Detail].word,
      expected: showText(expected),
      got: showText(got),
    }));

  if (isPastPaying(order)) {
    const changes = entries.map(
      ({ word, expected, got }) =>
        `${word} ${got} (${expected ? `was ${expected}` : "not named before"})`,
    );
    const list = changes.length ? `: ${changes.join("; ")}` : "";
    const id = orderIdText(order.txId);
    return (
      `The swap service now reports different details for this order${list}. If the swap does not ` +
      `complete, contact ${serviceName(order.provider)} and give them the order id${id && ` ${id}`}.`
    );
  }

  const payout = entries.find(({ isPayout }) => isPayout);
  const words = new Set(entries.filter(({ isPayout }) => !isPayout).map(({ word }) => word));
  const sentences = ["Do not pay it. Start a new swap."];
  if (payout) {
    sentences.unshift(
      `The swap service now says this order pays out to ${payout.got}, not to ${payout.expected}.`,
    );
  }
  if (words.size || !payout) {
    const list = words.size ? ` (${[...words].join(", ")})` : "";
    sentences.unshift(
      `The swap service returned different deposit instructions for this order${list}.`,
    );
  }
  return sentences.join(" ");
}

/** For an order that is complete by its provider's word, or "". */
export function otherPayoutText({ depositConflict, provider, txId }: SwapOrder): string {
  const payout = depositConflict?.fields.find(({ field }) => field === "payoutAddress");
  if (!payout) return "";
  const [got, expected] = [payout.got, payout.expected].map(showText);
  return (
    `By the word of ${serviceName(provider)}, this order paid out to ${got}, not to ${expected}. If ` +
    `nothing has arrived, contact them and give them the order id ${orderIdText(txId)}.`
  );
}

function readExpected(order: SwapOrder): Details {
  const { address, extraId, altAddress, uri, payoutAddress, ...deposit } = recordedDeposit(order);
  return {
    ...deposit,
    depositAddress: address,
    depositExtraId: extraId,
    depositAltAddress: altAddress,
    depositUri: uri,
    payoutAddress: payoutAddress ?? "",
  };
}

/** "" for what the reply doesn't name, and for what can't be compared. */
function readNamed(order: SwapOrder, reply: TypedSwapReply): Details {
  const [coinFrom, networkFrom] = readAsset(reply.coinFrom, reply.networkFrom);
  const [coinTo, networkTo] = readAsset(reply.coinTo, reply.networkTo);
  // From then on the amount is what arrived, less an exchange's withdrawal fee perhaps.
  const isAmountAsked = !order.depositSeenAt && !showsDeposit(order, reply);
  const hasPayout = Boolean(order.deposit?.payoutAddress);
  return {
    depositAddress: readText(reply.depositAddress),
    depositExtraId: readText(reply.depositExtraId),
    depositAltAddress: readText(reply.depositAltAddress),
    depositUri: readText(reply.depositUri),
    amount: isAmountAsked ? plainDecimal(reply.amount) : "",
    coinFrom,
    networkFrom,
    coinTo,
    networkTo,
    payoutAddress: hasPayout ? readText(reply.payoutAddress) : "",
  };
}

function showsDeposit(order: SwapOrder, reply: TypedSwapReply): boolean {
  const status = readStatus(reply.status) || order.status;
  const { networkFrom } = recordedDeposit(order);
  return status !== "waiting" || validTxHash(networkFrom, reply.depositHash) !== "";
}

/** Earlier replies name both codes in the field of the coin. */
function readAsset(
  coin: TypedSwapReply["coinFrom"],
  network: TypedSwapReply["networkFrom"],
): [coin: string, network: string] {
  const nested = typeof coin === "object" ? coin : { coinCode: coin, network: "" };
  const code = typeof network === "object" ? network.network : network;
  return [readCode(nested.coinCode), readCode(code) || readCode(nested.network)];
}
