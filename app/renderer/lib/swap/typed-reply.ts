// Converts a swap service's reply so that every field has the type that pages expect. A malformed field never
// affects those beside it.
import { NATIVE_PROVIDER_ID } from "../../../contract/native-provider.js";
import { plainDecimal } from "./amounts.js";
import { isRecord } from "./read-values.js";

/** Longer than any address, hash, link or notice. */
const MAX_TEXT_CHARS = 2048;

/** The form in which older replies name a side of the pair. */
export interface NestedAsset {
  coinCode: string;
  network: string;
}

/** Fields that a reply leaves out stay missing. */
export interface TypedSwapReply {
  provider?: string;
  id?: string;
  status?: string;
  depositAddress?: string;
  depositExtraId?: string;
  depositAltAddress?: string;
  depositUri?: string;
  depositNotice?: string;
  /** The amount to deposit. Exact if it was sent as text; 0 if it isn't an amount. */
  amount?: number | string;
  /** The amount to be paid out; 0 while it isn't known. */
  amountTo?: number;
  /** Only displayed, like `bridgeFee`. */
  rate?: number;
  payoutAddress?: string;
  withdrawalAddress?: string;
  payoutAsset?: string;
  depositHash?: string;
  /** Missing unless the service follows the deposit's transaction itself. */
  isDepositReplaced?: boolean;
  payoutHash?: string;
  /** The payout transaction in older replies. */
  hashOut?: { hash: string; link: string } | null;
  coinFrom?: string | NestedAsset;
  networkFrom?: string | NestedAsset;
  coinTo?: string | NestedAsset;
  networkTo?: string | NestedAsset;
  /** The end of the deposit window. */
  expiresAt?: string | number;
  explorerUrl?: string;
  failureMessage?: string;
  supportRef?: string;
  bridgeFee?: number;
  bridgeFeeAsset?: string;
  /** The service's own record, which nothing reads. */
  raw?: unknown;
}

const READERS: { [Field in keyof TypedSwapReply]-?: (value: unknown) => unknown } = {
  provider: text,
  id: textOrNumber,
  status: text,
  depositAddress: text,
  depositExtraId: textOrNumber,
  depositAltAddress: text,
  depositUri: text,
  depositNotice: text,
  amount: depositAmount,
  amountTo: figure,
  rate: figure,
  payoutAddress: text,
  withdrawalAddress: text,
  payoutAsset: text,
  depositHash: text,
  isDepositReplaced: (value) => (typeof value === "boolean" ? value : undefined),
  payoutHash: text,
  hashOut: (value) => (isRecord(value) ? { hash: text(value.hash), link: text(value.link) } : null),
  coinFrom: asset,
  networkFrom: asset,
  coinTo: asset,
  networkTo: asset,
  expiresAt: (value) => (Number.isFinite(value) ? value : text(value) || 0),
  explorerUrl: text,
  failureMessage: text,
  supportRef: text,
  bridgeFee: figure,
  bridgeFeeAsset: text,
  raw: (value) => value,
};
const UNSAFE_KEYS = ["__proto__", "constructor", "prototype"];

/**
 * Only the bridge's replies have these, worded by this application. Pages show them, so an exchange could tell its
 * customers anything with them.
 */
const BRIDGE_FIELDS = [
  "failureMessage",
  "supportRef",
  "depositNotice",
  "payoutAsset",
  "bridgeFee",
  "bridgeFeeAsset",
];

/**
 * `provider` is the one that was asked, whatever the reply says. Also keeps plain values in other fields of the reply.
 * Returns an empty object if the reply isn't a record.
 */
export function typedSwapReply(reply: unknown, provider = ""): TypedSwapReply {
  if (!isRecord(reply)) return {};
  const left = provider.toLowerCase() === NATIVE_PROVIDER_ID ? [] : BRIDGE_FIELDS;
  const fields = Object.entries(reply)
    .filter(([key]) => !UNSAFE_KEYS.includes(key) && !left.includes(key))
    .map(([key, value]) => [key, (readerOf(key) ?? plainValue)(value)] as const);
  return Object.fromEntries(fields.filter(([, value]) => value !== undefined));
}

function readerOf(key: string) {
  return Object.hasOwn(READERS, key) ? READERS[key as keyof TypedSwapReply] : undefined;
}

function text(value: unknown): string {
  return typeof value === "string" ? value.slice(0, MAX_TEXT_CHARS) : "";
}

function textOrNumber(value: unknown): string {
  return typeof value === "number" && Number.isFinite(value) ? String(value) : text(value);
}

function depositAmount(value: unknown): number | string {
  if (typeof value === "string") return plainDecimal(value) || 0;
  return typeof value === "number" && Number.isFinite(value) && value > 0 ? value : 0;
}

function figure(value: unknown): number {
  if (typeof value === "string") return Number(plainDecimal(value));
  return typeof value === "number" && Number.isFinite(value) ? value : 0;
}

function asset(value: unknown): string | NestedAsset {
  if (!isRecord(value)) return text(value);
  return { coinCode: text(value.coinCode), network: text(value.network) };
}

function plainValue(value: unknown): unknown {
  if (typeof value === "string") return text(value);
  return value === null || typeof value === "boolean" || Number.isFinite(value) ? value : undefined;
}
