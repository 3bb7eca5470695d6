// Matches deposits to orders. Orders that pay out to the same address share a route, and the bridge only lists
// what has arrived there.
import path from "node:path";
import { NATIVE_PROVIDER_ID } from "../../../../contract/native-provider.js";
import { desktop } from "../../../../shell/index.js";
import { readIfExists, writeFileAtomic } from "../../../atomic-file.js";
import { payRecords } from "../../payments/all-pay-records.js";
import { asRecord, asText, num } from "../../read-values.js";
import { readRouteOrderId } from "./route.js";

interface PayoutOrder {
  orderId: string;
  /** The qUSD that the order asks for. */
  amount: number;
  /** The deposit from elsewhere that was matched to this order; "" while there is none. */
  depositTxId: string;
}

export interface ArrivedDeposit {
  depositTxId: string;
  /** In qUSD. */
  amount: number;
}

const FILE = "bridge-payouts.json";
const MAX_ORDERS = 500;

export function createOrderDeposits() {
  let known: PayoutOrder[] | null = null;

  /** Throws while the file can't be read: it may say which deposits are already taken. */
  function load(): PayoutOrder[] {
    return (known ??= readOrders());
  }

  function keep(order: PayoutOrder): void {
    const others = load().filter(({ orderId }) => orderId !== order.orderId);
    known = [...others, order].slice(-MAX_ORDERS);
    save(known);
  }

  /** Call this for each new order. The order is valid even if it can't be saved here. */
  function awaitDeposit(orderId: string, amount: number): void {
    try {
      keep({ orderId, amount, depositTxId: "" });
    } catch (error) {
      console.warn("[bridge] a new order could not be noted:", error);
    }
  }

  /**
   * Returns the order's deposit, or "" while it has none. A payment that this application made belongs to the
   * order that it was made for. Any other order takes one of `arrived`, oldest first, that no order has yet,
   * and keeps it.
   */
  function findOrderDeposit(
    orderId: string,
    { ownDeposit, arrived }: { ownDeposit: string; arrived: readonly ArrivedDeposit[] },
  ): string {
    const paid = new Map(findOwnPayments());
    if (ownDeposit) paid.set(ownDeposit, orderId);
    const own = [...paid].find(([, payer]) => payer === orderId);
    if (own) return own[0];

    const orders = load();
    const order = orders.find((other) => other.orderId === orderId);
    // The order may have taken another order's payment before the wallet knew that payment's id.
    if (order?.depositTxId && !paid.has(order.depositTxId)) return order.depositTxId;

    const amount = order?.amount ?? 0;
    const taken = new Set([...paid.keys(), ...orders.map(({ depositTxId }) => depositTxId)]);
    const free = arrived.filter(({ depositTxId }) => !taken.has(depositTxId));
    const payers = new Set(paid.values());
    const awaited = orders
      .filter((other) => isSameRoute(other.orderId, orderId) && !other.depositTxId)
      .filter((other) => other !== order && !payers.has(other.orderId))
      .map((other) => other.amount);
    const found =
      free.find((deposit) => deposit.amount === amount) ??
      // The order that happens to be checked first mustn't take a deposit that another one is waiting for.
      free.find((deposit) => !awaited.includes(deposit.amount));
    if (!found) return "";
    keep({ orderId, amount, depositTxId: found.depositTxId });
    return found.depositTxId;
  }

  return { findOrderDeposit, awaitDeposit };
}

const isSameRoute = (one: string, other: string) =>
  readRouteOrderId(one).paymentId === readRouteOrderId(other).paymentId;

function findOwnPayments(): [txId: string, orderId: string][] {
  return (payRecords().list() ?? []).flatMap(({ provider, orderId, txId }) =>
    provider === NATIVE_PROVIDER_ID && txId ? [[txId, orderId]] : [],
  );
}

const fileOf = () => path.join(desktop.getFolder("userData"), FILE);

function readOrders(): PayoutOrder[] {
  return parseList(readIfExists(fileOf()) ?? "[]").map((entry) => ({
    orderId: asText(entry.orderId),
    amount: num(entry.amount),
    depositTxId: asText(entry.depositTxId),
  }));
}

/** A damaged file counts as empty: the orders then find their deposits again. */
function parseList(text: string): Record<string, unknown>[] {
  try {
    const entries: unknown = JSON.parse(text);
    return Array.isArray(entries) ? entries.map(asRecord) : [];
  } catch {
    console.warn(`[bridge] ${FILE} is damaged`);
    return [];
  }
}

/** If this fails, the list in memory is enough until the next start. */
function save(orders: PayoutOrder[]): void {
  try {
    writeFileAtomic(fileOf(), JSON.stringify(orders, null, 2), { ownerOnly: true });
  } catch (error) {
    console.warn(`[bridge] ${FILE} could not be written:`, error);
  }
}
