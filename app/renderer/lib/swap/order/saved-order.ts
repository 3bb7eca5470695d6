// Reads orders back from disk. A value that can't be read is taken to mean whatever keeps the order unpaid.
import { NATIVE_PROVIDER_ID, SIGNED_DEPOSIT_PREFIX } from "../../../../contract/native-provider.js";
import { plainDecimal } from "../amounts.js";
import {
  clipText,
  isRecord,
  readCode,
  readDepositAddress,
  readForm,
  readMemo,
  readNumber,
  readStatus,
  readText,
  readTime,
} from "../read-values.js";
import { typedSwapReply, type TypedSwapReply } from "../typed-reply.js";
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

const EARLIER_ERROR_TEXT =
  "This deposit had a problem. Check the history of your Ethereum wallet before you pay again.";

type Saved = Record<string, unknown>;
/** Returns undefined to leave the field out. */
type Reader<Value> = (value: unknown, saved: Saved) => Value | undefined;
type Readers<Fields> = { [Field in keyof Fields]-?: Reader<Fields[Field]> };

const text: Reader<string> = (value) => (typeof value === "string" ? value : undefined);
const number: Reader<number> = (value) =>
  Number.isFinite(value) ? Number(value) : readNumber(value) || undefined;
/** An unreadable time still means that it happened. */
const pastTime: Reader<number> = (value) => (value ? readNumber(value) || 1 : undefined);

const ASKED: Readers<AskedSwap> = {
  side: (value) => (value === "send" || value === "receive" ? value : undefined),
  amount: plainDecimal,
  depositAmount: plainDecimal,
  payoutAmount: plainDecimal,
  rateType: (value) => (value === "fixed" ? "fixed" : "float"),
  payoutAddress: (value) => clipText(readText(value)),
  payoutExtraId: (value) => clipText(readMemo(value)),
};

const DEPOSIT: Readers<SwapOrderDeposit> = {
  address: (value, { extraId }) => readDepositAddress(value, extraId),
  extraId: (value) => readForm("memo", value),
  amount: plainDecimal,
  altAddress: (value) => readForm("address", value),
  uri: readText,
  notice: readText,
  coinFrom: readCode,
  networkFrom: readCode,
  coinTo: readCode,
  networkTo: readCode,
  expiresAt: readTime,
  payoutAddress: (value) => clipText(readText(value)) || undefined,
  payoutAmount: (value) => plainDecimal(value) || undefined,
};

const ORDER: Readers<SwapOrder> = {
  txId: (value, saved) => findOrderId(saved) || (value === null ? null : undefined),
  provider: text,
  walletFile: text,
  walletAddress: text,
  direction: text,
  route: text,
  coinFrom: text,
  networkFrom: text,
  coinTo: text,
  networkTo: text,
  sendTicker: text,
  // Exchanges could once name another asset here.
  receiveTicker: (value, { coinTo }) =>
    [readCode(coinTo), "QUSD", "ZANO"].includes(readCode(value))
      ? readText(value) || undefined
      : undefined,
  payoutAsset: text,
  fromNetworkLabel: text,
  withdrawalAddress: text,
  withdrawalExtraId: text,
  refundAddress: text,
  runId: text,
  ethAccount: text,
  hasOwnTexts: (value) => (value ? true : undefined),
  signError: text,
  signSteps: (value) => (Array.isArray(value) ? value.filter(isRecord) : undefined),
  uuid: text,
  amount: number,
  rate: number,
  payConfirmations: number,
  status: (value) => readStatus(value) || "waiting",
  startedAt: (value) => (Number.isFinite(value) ? Number(value) : undefined),
  envelope: readEnvelope,
  deposit: readDeposit,
  arrivedAmount: (value) => plainDecimal(value) || undefined,
  asked: (value) => readAsked(value) ?? undefined,
  payment: readPayment,
  payTxId: readPayTxId,
  depositConflict: readConflict,
  isAddressGiven: (value) => (value ? true : undefined),
  isDepositReplaced: (value) => (value ? true : undefined),
  depositSeenAt: pastTime,
  isAskedLate: (value) => (value ? true : undefined),
  expiredLocally: pastTime,
};

/** Returns a new object in which every field has its type or is missing. Null if the value isn't a record. */
export function cleanSwapOrder(value: unknown): SwapOrder | null {
  if (!isRecord(value)) return null;
  const order = readFields(ORDER, value);
  if (order.signError && !order.hasOwnTexts) replaceEarlierTexts(order);
  if (order.status !== "expired") delete order.expiredLocally;
  // An order that was paid, or whose provider saw a deposit, can't have expired unpaid.
  if (order.payment || order.payTxId || order.depositSeenAt) unfileSwapOrder(order);
  return order;
}

/** Earlier versions quoted the wallet that signed, and the bridge. */
function replaceEarlierTexts(order: SwapOrder): void {
  const { envelope, signError } = order;
  if (envelope.failureMessage === signError) envelope.failureMessage = EARLIER_ERROR_TEXT;
  order.signError = EARLIER_ERROR_TEXT;
}

/** The id by which the provider finds the order. A bridge deposit has one even before it is sent. "" without any. */
export function findOrderId({ txId, uuid }: { txId?: unknown; uuid?: unknown }): string {
  if (Number.isFinite(txId)) return String(txId);
  return readText(txId) || (readText(uuid) && SIGNED_DEPOSIT_PREFIX + readText(uuid));
}

/** Null if it doesn't say for which side the user entered the amount. */
export function readAsked(value: unknown): AskedSwap | null {
  const asked = isRecord(value) ? readFields(ASKED, value) : null;
  return asked?.side ? asked : null;
}

function readEnvelope(envelope: unknown, { deposit, provider, ...order }: Saved): TypedSwapReply {
  const sealed = isRecord(deposit) ? deposit : {};
  const networkFrom = readCode(sealed.networkFrom) || readCode(order.networkFrom);
  const networkTo = readCode(sealed.networkTo) || readCode(order.networkTo);
  return withValidHashes(typedSwapReply(envelope, readText(provider)), networkFrom, networkTo);
}

/** Undefined for an older order, whose deposit wasn't fixed when it was created. */
function readDeposit(value: unknown, { provider }: Saved): SwapOrderDeposit | undefined {
  if (!isRecord(value)) return undefined;
  const isReadable = typeof value.address === "string" && typeof value.amount === "string";
  if (!isReadable) return undefined;
  const deposit = readFields(DEPOSIT, value);
  return readStatus(provider) === NATIVE_PROVIDER_ID ? deposit : { ...deposit, notice: "" };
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

/** Keeps fields that it doesn't know: a later version may have written them. */
function readFields<Fields>(readers: Readers<Fields>, saved: Saved): Fields {
  const known = Object.entries<Reader<unknown>>(readers).map(
    ([field, read]) => [field, read(saved[field], saved)] as const,
  );
  const fields = Object.entries({ ...saved, ...Object.fromEntries(known) });
  return Object.fromEntries(fields.filter(([, value]) => value !== undefined)) as Fields;
}
