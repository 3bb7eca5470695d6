// Checks a new order against what the user asked for. Only an order that passes is shown, saved or paid.
import { exceedsBy, fallsShort, plainDecimal, plainPayout, withTicker } from "../amounts.js";
import { EXPIRED_ON_ARRIVAL_TEXT } from "../expired-on-arrival.js";
import { serviceName } from "../provider-names.js";
import {
  clipText,
  readCode,
  readDepositAddress,
  readForm,
  readMemo,
  readText,
  readTime,
} from "../read-values.js";
import { pairOf, payableAmount } from "./deposit.js";
import type { AskedSwap, SwapOrder } from "./order.js";
import { payoutTicker } from "./payout.js";
import { isSamePayoutAccount } from "./same-account.js";
import { readAsked } from "./saved-order.js";
import { orderIdText, withValidHashes } from "./tx-ids.js";

/** Leaves room for a provider's rounding. */
const DEPOSIT_OVER_ENTERED_LIMIT_PPM = 1_000;
/** The price may change between the quote and the order. */
const DEPOSIT_OVER_QUOTED_LIMIT_PPM = 20_000;

const NOT_OPENED_TEXT =
  "The wallet did not open this order. Nothing was sent, and nothing should be sent for it. Try again, or choose another service.";
/** Plain and integrated addresses. Anything else that is entered for a Zano payout is an alias. */
const ZANO_ADDRESS = /^(?:Zx|iZ|aZx|aiZ)[1-9A-HJ-NP-Za-km-z]{80,160}$/;

export interface OrderRefusal {
  ok: false;
  code:
    | "not-checked"
    | "no-order-id"
    | "no-deposit-address"
    | "no-quoted-deposit"
    | "clock"
    | "memo"
    | "amount"
    | "payout-amount"
    | "payout-address";
  /** Worded for the user. */
  message: string;
  orderId: string;
}

/**
 * Fixes what has to be paid for the order and where it pays out. `order.envelope` is the provider's reply, and
 * `ticker` the page's name for the asset to deposit. An order that is refused stays unchanged.
 */
export function createSwapOrder(
  order: SwapOrder,
  request: AskedSwap,
  ticker = order.sendTicker || readCode(order.coinFrom),
): { ok: true; order: SwapOrder } | OrderRefusal {
  const name = serviceName(order.provider);
  const asked = readAsked(request);
  if (!asked?.amount) {
    const sentence = `The order ${name} created could not be checked against what you entered.`;
    return refuse(order, "not-checked", sentence);
  }
  // Without an id, there is no way to ask for the order's status, and a restart would lose the order.
  if (!readForm("orderId", order.txId)) {
    return refuse(order, "no-order-id", `${name} created an order without an id.`);
  }
  const memo = readMemo(order.envelope.depositExtraId);
  if (!readDepositAddress(order.envelope.depositAddress, memo)) {
    return refuse(
      order,
      "no-deposit-address",
      `${name} created an order without a deposit address.`,
    );
  }
  const expiresAt = readTime(order.envelope.expiresAt);
  if (expiresAt && expiresAt <= (order.startedAt ?? 0)) {
    return refuse(order, "clock", EXPIRED_ON_ARRIVAL_TEXT);
  }
  if (order.direction === "out" && memo) {
    const sentence = `${name} asks for a memo/tag with this deposit, and this wallet can't attach one.`;
    return refuse(order, "memo", sentence);
  }
  if (asked.side === "receive" && !asked.depositAmount) {
    const sentence = `The quote from ${name} named no amount to send, so its order could not be checked.`;
    return refuse(order, "no-quoted-deposit", sentence);
  }
  const wants = plainDecimal(order.envelope.amount);
  if (wants && isTooMuch(wants, asked)) {
    const agreed =
      asked.side === "send"
        ? `but you entered ${withTicker(asked.amount, ticker)}`
        : `but its quote was ${withTicker(asked.depositAmount, ticker)}`;
    return refuse(
      order,
      "amount",
      `${name} created an order that asks for ${withTicker(wants, ticker)}, ${agreed}.`,
    );
  }
  // Some exchanges name the payout only in their quote, or later.
  const pays = plainPayout(order.envelope.amountTo);
  if (pays && fallsShort(pays, asked.payoutAmount)) {
    const payout = payoutTicker(order);
    const agreed = asked.side === "receive" ? "you entered" : "its quote was";
    const sentence = `${name} created an order that pays out ${withTicker(pays, payout)}, but ${agreed} ${withTicker(asked.payoutAmount, payout)}.`;
    return refuse(order, "payout-amount", sentence);
  }
  const payoutAddress = findPayoutAddress(order, asked);
  if (payoutAddress === null) {
    const named = readForm("address", order.envelope.payoutAddress) || "another address";
    const entered = asked.payoutAddress;
    const agreed = entered ? `but you entered ${entered}` : "which is not an address you entered";
    const sentence = `${name} created an order that pays out to ${named}, ${agreed}.`;
    return refuse(order, "payout-address", sentence);
  }
  seal(order, asked, payoutAddress);
  return { ok: true, order };
}

function refuse({ txId }: SwapOrder, code: OrderRefusal["code"], sentence: string): OrderRefusal {
  const message = `${sentence.charAt(0).toUpperCase()}${sentence.slice(1)} ${NOT_OPENED_TEXT}`;
  return { ok: false, code, message, orderId: orderIdText(txId) };
}

function isTooMuch(wants: string, { side, amount, depositAmount }: AskedSwap): boolean {
  return side === "send"
    ? exceedsBy(wants, amount, DEPOSIT_OVER_ENTERED_LIMIT_PPM)
    : exceedsBy(wants, depositAmount, DEPOSIT_OVER_QUOTED_LIMIT_PPM);
}

/** Null if the provider names an account that the user didn't enter. */
function findPayoutAddress(order: SwapOrder, { payoutAddress }: AskedSwap): string | null {
  const named = readText(order.envelope.payoutAddress);
  if (!named || isSamePayoutAccount(payoutAddress, named)) return payoutAddress;
  const isResolvedAlias =
    readCode(order.networkTo) === "ZANO" &&
    payoutAddress !== "" &&
    !ZANO_ADDRESS.test(payoutAddress) &&
    ZANO_ADDRESS.test(named);
  return isResolvedAlias ? clipText(named) : null;
}

function seal(order: SwapOrder, asked: AskedSwap, payoutAddress: string): void {
  const pair = pairOf(order);
  const envelope = withValidHashes(order.envelope, pair.networkFrom, pair.networkTo);
  order.envelope = envelope;
  // The provider already has a deposit, so the wallet mustn't pay another.
  if (envelope.depositHash) order.depositSeenAt ??= order.startedAt || Date.now();
  const payoutAmount = plainPayout(envelope.amountTo);
  const seen = asked.side === "send" ? asked.amount : asked.depositAmount;
  order.deposit = {
    address: readText(envelope.depositAddress),
    extraId: readMemo(envelope.depositExtraId),
    amount: plainDecimal(envelope.amount) || seen,
    altAddress: readForm("address", envelope.depositAltAddress),
    uri: readText(envelope.depositUri),
    notice: readText(envelope.depositNotice),
    ...pair,
    expiresAt: readTime(envelope.expiresAt),
    ...(payoutAddress && { payoutAddress }),
    ...(asked.rateType === "fixed" && payoutAmount && { payoutAmount }),
  };
  order.amount = Number(payableAmount(order));
  order.asked = asked;
}
