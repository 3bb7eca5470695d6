// Reads orders back from disk. A value that can't be read is taken to mean whatever keeps the order unpaid.
import { SIGNED_DEPOSIT_PREFIX } from "../../../../contract/native-provider.js";
import { plainDecimal } from "../amounts.js";
import {
  clipText,
  isRecord,
  readCode,
  readMemo,
  readNumber,
  readStatus,
  readText,
  readTime,
} from "../read-values.js";
import { typedSwapReply } from "../typed-reply.js";
import { unfileSwapOrder } from "./local-expiry.js";
import type {
  AskedSwap,
  DepositConflict,
  DepositPayment,
  SwapOrder,
  SwapOrderDeposit,
} from "./order.js";
import { ownTxId, withValidHashes } from "./tx-ids.js";

export const MAX_CONFLICT_FIELDS = 12;

const TEXT_FIELDS = [
  "provider",
  "walletFile",
  "direction",
  "route",
  "coinFrom",
  "networkFrom",
  "coinTo",
  "networkTo",
  "sendTicker",
  "receiveTicker",
  "toTicker",
  "payoutAsset",
  "fromNetworkLabel",
  "fromIcon",
  "withdrawalAddress",
  "withdrawalExtraId",
  "refundAddress",
  "runId",
  "uuid",
  "ethAccount",
  "signError",
] as const satisfies (keyof SwapOrder)[];
const NUMBER_FIELDS = ["amount", "rate", "payConfirmations"] as const satisfies (keyof SwapOrder)[];

type Saved = Record<string, unknown>;

/** Returns a new object in which every field has its type or is missing. Null if the value isn't a record. */
export function cleanSwapOrder(value: unknown): SwapOrder | null {
  if (!isRecord(value)) return null;
  const order = withoutMissing({
    ...value,
    ...readFields(TEXT_FIELDS, value, (text) => (typeof text === "string" ? text : undefined)),
    ...readFields(NUMBER_FIELDS, value, (number) =>
      Number.isFinite(number) ? number : readNumber(number) || undefined,
    ),
    txId: findOrderId(value) || (value.txId === null ? null : undefined),
    status: readStatus(value.status) || "waiting",
    startedAt: Number.isFinite(value.startedAt) ? value.startedAt : undefined,
    rev: orderRev(value) || undefined,
    signSteps: Array.isArray(value.signSteps) ? value.signSteps.filter(isRecord) : undefined,
    envelope: readEnvelope(value),
    deposit: readDeposit(value.deposit),
    asked: readAsked(value.asked) ?? undefined,
    payment: readPayment(value.payment),
    payTxId: readPayTxId(value.payTxId),
    depositConflict: readConflict(value.depositConflict),
    depositSeenAt: value.depositSeenAt ? readNumber(value.depositSeenAt) || 1 : undefined,
    expiredLocally: value.expiredLocally ? readNumber(value.expiredLocally) || 1 : undefined,
  }) as unknown as SwapOrder;

  if (order.status !== "expired") delete order.expiredLocally;
  // An order that was paid, or whose provider saw a deposit, can't have expired unpaid.
  if (order.payment || order.payTxId || order.depositSeenAt) unfileSwapOrder(order);
  return order;
}

/** The id by which the provider finds the order. A bridge deposit has one even before it is sent. "" without any. */
export function findOrderId({ txId, uuid }: { txId?: unknown; uuid?: unknown }): string {
  if (Number.isFinite(txId)) return String(txId);
  return readText(txId) || (readText(uuid) && SIGNED_DEPOSIT_PREFIX + readText(uuid));
}

/** 0 for an order that was never saved, or was last saved before revisions were counted. */
export function orderRev(order: { rev?: unknown }): number {
  return Number.isSafeInteger(order.rev) && Number(order.rev) > 0 ? Number(order.rev) : 0;
}

/** Null if it doesn't say for which side the user entered the amount. */
export function readAsked(value: unknown): AskedSwap | null {
  if (!isRecord(value) || (value.side !== "send" && value.side !== "receive")) return null;
  return {
    side: value.side,
    amount: plainDecimal(value.amount),
    depositAmount: plainDecimal(value.depositAmount),
    payoutAmount: plainDecimal(value.payoutAmount),
    rateType: value.rateType === "fixed" ? "fixed" : "float",
    payoutAddress: clipText(readText(value.payoutAddress)),
    payoutExtraId: clipText(readMemo(value.payoutExtraId)),
  };
}

function readEnvelope({ envelope, deposit, ...order }: Saved) {
  const sealed = isRecord(deposit) ? deposit : {};
  const networkFrom = readCode(sealed.networkFrom) || readCode(order.networkFrom);
  const networkTo = readCode(sealed.networkTo) || readCode(order.networkTo);
  return withValidHashes(typedSwapReply(envelope), networkFrom, networkTo);
}

/** Undefined for an older order, whose deposit wasn't fixed when it was created. */
function readDeposit(value: unknown): SwapOrderDeposit | undefined {
  if (!isRecord(value)) return undefined;
  if (typeof value.address !== "string" || typeof value.amount !== "string") return undefined;
  const payoutAddress = clipText(readText(value.payoutAddress));
  return {
    address: readText(value.address),
    extraId: readMemo(value.extraId),
    amount: plainDecimal(value.amount),
    altAddress: readText(value.altAddress),
    uri: readText(value.uri),
    notice: readText(value.notice),
    coinFrom: readCode(value.coinFrom),
    networkFrom: readCode(value.networkFrom),
    coinTo: readCode(value.coinTo),
    networkTo: readCode(value.networkTo),
    expiresAt: readTime(value.expiresAt),
    ...(payoutAddress && { payoutAddress }),
  };
}

/** A mark that can't be read still means that the wallet was asked to pay. */
function readPayment(value: unknown): DepositPayment | undefined {
  if (value === undefined || value === null) return undefined;
  const { state, txId, at } = isRecord(value) ? value : {};
  const time = readNumber(at);
  if (state === "sent" && ownTxId(txId)) return { state, at: time, txId: ownTxId(txId) };
  return { state: state === "started" ? state : "unknown", at: time };
}

function readPayTxId(value: unknown): string | undefined {
  if (!value) return undefined;
  const isKept = typeof value === "string" && (ownTxId(value) || value.startsWith("("));
  return isKept ? value : "(unknown)";
}

function readConflict(value: unknown): DepositConflict | undefined {
  if (!value) return undefined;
  const { at, fields } = isRecord(value) ? value : {};
  const entries = Array.isArray(fields) ? fields.filter(isRecord) : [];
  return {
    at: readNumber(at),
    fields: entries.slice(0, MAX_CONFLICT_FIELDS).map(({ field, expected, got }) => ({
      field: clipText(field),
      expected: clipText(expected),
      got: clipText(got),
    })),
  };
}

function readFields(fields: readonly string[], value: Saved, read: (field: unknown) => unknown) {
  return Object.fromEntries(fields.map((field) => [field, read(value[field])]));
}

function withoutMissing(fields: Saved): Saved {
  return Object.fromEntries(Object.entries(fields).filter(([, value]) => value !== undefined));
}
