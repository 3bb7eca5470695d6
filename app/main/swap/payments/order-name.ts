/*
 * Validates the names of orders and the ids of transactions, and builds the key under which an
 * order's record is held. Providers are lower-cased; order ids keep their case.
 */
import type { SwapOrderName } from "../../../contract/records/swap-payments.js";

const PROVIDER_RE = /^[a-z0-9][a-z0-9_.-]{0,39}$/;
const ORDER_ID_RE = /^[!-~]{1,200}$/;
const TX_ID_RE = /^[!-~]{1,128}$/;

/** The value may come from anywhere. Null if it names no order. */
export function readOrderName(value: unknown): SwapOrderName | null {
  if (typeof value !== "object" || value === null || Array.isArray(value)) return null;
  const fields = value as Partial<Record<keyof SwapOrderName, unknown>>;
  const provider = trimmed(fields.provider).toLowerCase();
  const orderId = trimmed(fields.orderId);
  return PROVIDER_RE.test(provider) && ORDER_ID_RE.test(orderId) ? { provider, orderId } : null;
}

/**
 * Stays unambiguous although an order id may contain "|": a provider can't, so the first one ends
 * it.
 */
export function keyOf({ provider, orderId }: SwapOrderName): string {
  return `${provider}|${orderId}`;
}

/**
 * Nothing is trimmed here: an id with a space around it fails.
 */
export function isTxId(value: unknown): value is string {
  return typeof value === "string" && TX_ID_RE.test(value);
}

function trimmed(value: unknown): string {
  return typeof value === "string" ? value.trim() : "";
}
