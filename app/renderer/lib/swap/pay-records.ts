// The pages' side of the records that keep an order from being paid twice. The main process has them on disk. A
// page reads them when it starts, and updates its saved orders accordingly.
import type { SwapOrderName } from "../../../contract/records/swap-payments.js";
import { unfileSwapOrder } from "./order/local-expiry.js";
import type { DepositPayment, SwapOrder } from "./order/order.js";
import type { BeginAnswer, PaymentEnd } from "./order/pay-deposit.js";
import { nameOrder, orderKey, paying } from "./order/payment-state.js";
import { ownTxId } from "./order/tx-ids.js";

const LOAD_TIMEOUT_MS = 3000;
const ANSWER_TIMEOUT_MS = 15_000;

/** The records that this page knows about, by order. */
const known = new Map<string, DepositPayment>();
/** Orders whose request to start timed out, until that start has been taken back. */
const late = new Set<string>();

/**
 * Await this before showing a saved order. False if the records can't be read: orders then stay as they were
 * saved, and `beginSwapPayment` still keeps them from being paid again.
 */
export async function loadPayRecords(): Promise<boolean> {
  const records = await answerWithin(LOAD_TIMEOUT_MS, zano.swapPayRecords());
  if (!records) return false;
  for (const record of records) {
    known.set(orderKey({ ...record, txId: record.orderId }), readRecord(record));
  }
  return true;
}

export function payRecordFor(order: SwapOrder): DepositPayment | null {
  return known.get(orderKey(order)) ?? null;
}

export function applyKnownPayRecord(order: SwapOrder): boolean {
  const record = payRecordFor(order);
  // A payment that this page is making hasn't ended yet, and may still be refused.
  return record !== null && !paying.has(orderKey(order)) && applyPayRecord(order, record);
}

/** Returns whether the record knew more than the order. */
export function applyPayRecord(order: SwapOrder, record: DepositPayment): boolean {
  if (ownTxId(order.payTxId)) return false;
  if (record.state === "sent") {
    order.payTxId = record.txId;
    order.payment = { ...record };
  } else {
    if (order.payment || order.payTxId) return false;
    order.payment = { state: "unknown", at: record.at };
  }
  unfileSwapOrder(order);
  return true;
}

/** Asks the main process for permission, without which no wallet may be asked to pay the order. */
export async function beginSwapPayment(order: SwapOrder): Promise<BeginAnswer> {
  const name = nameOrder(order);
  const key = orderKey(order);
  // The order's own late start would look like an earlier payment.
  if (!name.orderId || late.has(key)) return { ok: false };
  const request = zano.swapPayBegin(name);
  const answer = await answerWithin(ANSWER_TIMEOUT_MS, request);
  if (!answer) {
    late.add(key);
    void handBack(name, request).finally(() => late.delete(key));
    return { ok: false };
  }
  if (answer.ok) {
    known.set(key, { state: "started", at: Date.now() });
    return answer;
  }
  if (answer.reason === "recorded") {
    const record = readRecord(answer.record);
    known.set(key, record);
    return { ok: false, record };
  }
  return answer.reason === "unreadable" ? { ok: false, reason: answer.reason } : { ok: false };
}

/** Returns whether the outcome is on disk. If it isn't, the order stays locked. */
export async function endSwapPayment(
  order: SwapOrder,
  token: string,
  { outcome, txId }: PaymentEnd,
): Promise<boolean> {
  const name = nameOrder(order);
  if (!name.orderId || !token) return false;
  const sent = outcome === "sent" ? { txId } : {};
  const request = zano.swapPayEnd({ ...name, token, outcome, ...sent });
  const answer = await answerWithin(ANSWER_TIMEOUT_MS, request);
  if (!answer?.ok) return false;
  if (outcome === "refused") known.delete(orderKey(order));
  else known.set(orderKey(order), readRecord({ state: outcome, at: Date.now(), txId }));
  return true;
}

/**
 * Takes back a start that was confirmed too late. Otherwise the order would stay locked for a payment that
 * never began.
 */
async function handBack(
  name: SwapOrderName,
  request: ReturnType<typeof zano.swapPayBegin>,
): Promise<void> {
  try {
    const answer = await request;
    if (answer.ok) await zano.swapPayEnd({ ...name, token: answer.token, outcome: "refused" });
  } catch {
    // At worst, the order stays locked.
  }
}

/** Null if there is no answer in time. The request continues. */
async function answerWithin<Answer>(
  limitMs: number,
  request: Promise<Answer>,
): Promise<Answer | null> {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const limit = new Promise<null>((resolve) => {
    timer = setTimeout(() => resolve(null), limitMs);
  });
  try {
    return await Promise.race([request, limit]);
  } catch {
    return null;
  } finally {
    clearTimeout(timer);
  }
}

/** A payment that was sent but has no usable id still means that the wallet was asked to pay. */
function readRecord(record: { state: string; at: number; txId?: string }): DepositPayment {
  const { state, at } = record;
  const txId = ownTxId(record.txId);
  if (state === "sent" && txId) return { state, at, txId };
  return { state: state === "started" ? state : "unknown", at };
}
