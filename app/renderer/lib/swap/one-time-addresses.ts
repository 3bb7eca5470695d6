// Recognises the deposit addresses of swap orders. A provider issues each for a single payment, which the user may
// also make from the Send form of another page than the one with the order.
import { createLogger } from "../logger.js";
import { createKeptRecord } from "../page/kept-record.js";
import { atomicFromDecimal } from "./amounts.js";
import { listAllOrders } from "./kept-swaps.js";
import { type PayAsset, payableAmount, recordedDeposit } from "./order/deposit.js";
import type { SwapOrder } from "./order/order.js";
import { isPayTimeOver } from "./order/payability.js";
import { isPastPaying, orderKey } from "./order/payment-state.js";
import { isSameAddress } from "./order/same-account.js";
import { isProviderSwapDone } from "./provider-status.js";

/** A payment from a Send form. */
export interface AddressPayment {
  address: string;
  /** Undefined if no swap can ask for this asset. */
  asset: PayAsset | undefined;
  amountAtomic: bigint;
}

const ENDED_TEXT =
  "This address was for one swap, which has ended. Money that you send to it now may be lost.";
const PAID_TEXT =
  "This address was for one swap, which may already be paid. A second payment may be lost.";

const log = createLogger("swap");
/**
 * The addresses that were paid from a Send form, by their order's `orderKey`. The saved order only shows that once
 * its page has asked the provider. Entries outlive the orders, of which each page only keeps the latest.
 */
const paidDeposits = createKeptRecord<string>("zuderud_eviduv_paid_deposits");

/** Whether a swap order names the address, with or without a memo. */
export function isSwapDeposit(address: string): boolean {
  return findOrders(address).length > 0 || isRecordedAsPaid(address);
}

/**
 * Returns a warning for the confirmation of a payment, or "" if an order still waits for this one. Without a
 * `payment`, it is the one that the order asks for.
 */
export function oneTimeAddressWarning(address: string, payment?: AddressPayment): string {
  const orders = findOrders(address).filter(isSoleUser);
  if (!orders.length && !isRecordedAsPaid(address)) return "";
  const due = orders.filter(isDue);
  if (due.length) {
    const isExpected = !payment || due.some((order) => isAskedFor(order, payment));
    return isExpected ? "" : describeAsked(due[0]!, payment);
  }
  return orders.every(hasEnded) ? ENDED_TEXT : PAID_TEXT;
}

/** Called once a payment has gone out, or may have. Never rejects. */
export async function notePaidAddress({ address, asset }: AddressPayment): Promise<void> {
  const orders = findOrders(address).filter(
    (order) => isSoleUser(order) && isDue(order) && isPaidIn(order, asset),
  );
  if (!orders.length) return;
  try {
    await paidDeposits.change((entries) => {
      for (const order of orders) entries.set(orderKey(order), address);
    });
  } catch (error) {
    log.warn("a paid deposit could not be recorded:", error);
  }
}

function findOrders(address: string): SwapOrder[] {
  return listAllOrders().filter((order) => isSameAddress(recordedDeposit(order).address, address));
}

function isAskedFor(order: SwapOrder, { asset, amountAtomic }: AddressPayment): boolean {
  if (!asset || !isPaidIn(order, asset)) return false;
  const asked = atomicFromDecimal(payableAmount(order), asset.decimals);
  return asked === null || asked === amountAtomic;
}

function isPaidIn(order: SwapOrder, asset: PayAsset | undefined): boolean {
  const { coinFrom, networkFrom } = recordedDeposit(order);
  return asset?.coin === coinFrom && asset.network === networkFrom;
}

function describeAsked(order: SwapOrder, { asset }: AddressPayment): string {
  const { coinFrom, networkFrom } = recordedDeposit(order);
  // An address can be valid on several networks that have a coin of this name.
  const isElsewhere = asset?.coin === coinFrom && asset.network !== networkFrom;
  const network = isElsewhere && `(${order.fromNetworkLabel || networkFrom})`;
  const asked = [payableAmount(order), order.sendTicker || coinFrom, network];
  return `The swap at this address waits for ${asked.filter(Boolean).join(" ")}.`;
}

function isRecordedAsPaid(address: string): boolean {
  return [...paidDeposits.read().values()].some((paid) => isSameAddress(paid, address));
}

/** False for an address with a memo: all customers of an exchange pay to it, each with their own memo. */
const isSoleUser = (order: SwapOrder) => !recordedDeposit(order).extraId;

const isDue = (order: SwapOrder) =>
  !isPastPaying(order) && !isPayTimeOver(order) && !paidDeposits.read().has(orderKey(order));

const hasEnded = (order: SwapOrder) => isProviderSwapDone(order) || isPayTimeOver(order);
