// Recognises the deposit addresses of swap orders. A provider issues each for a single payment, which the user may
// also make from the Send form of another page than the one with the order.
import { createLogger } from "../logger.js";
import { createKeptRecord } from "../page/kept-record.js";
import { listAllOrders } from "./kept-swaps.js";
import { recordedDeposit } from "./order/deposit.js";
import type { SwapOrder } from "./order/order.js";
import { isPayTimeOver } from "./order/payability.js";
import { isPastPaying, orderKey } from "./order/payment-state.js";
import { isSameAddress } from "./order/same-account.js";
import { isProviderSwapDone } from "./provider-status.js";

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

/** Returns a warning for the confirmation of a payment, or "" if an order still waits for this one. */
export function oneTimeAddressWarning(address: string): string {
  const orders = findOrders(address).filter(isSoleUser);
  if (!orders.length && !isRecordedAsPaid(address)) return "";
  if (orders.some(isDue)) return "";
  return orders.every(hasEnded) ? ENDED_TEXT : PAID_TEXT;
}

/** Called once a payment has gone out, or may have. Never rejects. */
export async function notePaidAddress(address: string): Promise<void> {
  const orders = findOrders(address).filter((order) => isSoleUser(order) && isDue(order));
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

function isRecordedAsPaid(address: string): boolean {
  return [...paidDeposits.read().values()].some((paid) => isSameAddress(paid, address));
}

/** False for an address with a memo: all customers of an exchange pay to it, each with their own memo. */
const isSoleUser = (order: SwapOrder) => !recordedDeposit(order).extraId;

const isDue = (order: SwapOrder) =>
  !isPastPaying(order) && !isPayTimeOver(order) && !paidDeposits.read().has(orderKey(order));

const hasEnded = (order: SwapOrder) => isProviderSwapDone(order) || isPayTimeOver(order);
