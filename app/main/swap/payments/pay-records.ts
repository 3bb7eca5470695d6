// Lets each swap order be paid only once, across restarts: a wallet is asked for a deposit only after the disk
// records that it will be. All file access is synchronous, so of two requests for one order only one gets a
// yes.
import { randomBytes } from "node:crypto";
import path from "node:path";
import type {
  SwapPayBeginAnswer,
  SwapPayEndAnswer,
  SwapPayRecord,
} from "../../../contract/records/swap-payments.js";
import { isTxId, keyOf, readOrderName } from "./order-name.js";
import { readPayRecords, reasonOf, writePayRecords, type PayRecords } from "./record-file.js";

export const SWAP_PAY_RECORDS_FILE = "swap-pay-records.json";
/** Far longer than any service accepts a deposit. */
export const SWAP_PAY_RECORDS_KEEP_MS = 30 * 24 * 60 * 60_000;

const TOKEN_BYTES = 16;

interface PayRecordsOptions {
  /** The folder of the file. */
  dir: string;
  warn?: (line: string) => void;
  now?: () => number;
}

/** Request bodies come from pages and may contain anything. */
export function createSwapPayRecords({ dir, warn = () => {}, now = Date.now }: PayRecordsOptions) {
  const file = path.join(dir, SWAP_PAY_RECORDS_FILE);
  /** Null until the file has been read. */
  let known: PayRecords | null = null;
  /** The tokens of payments in progress, by order: only the caller that started a payment can end it. */
  const tokens = new Map<string, string>();

  const read = () => (known ??= readPayRecords(file, { warn, now }));

  function begin(body: unknown): SwapPayBeginAnswer {
    const order = readOrderName(body);
    if (!order) return { ok: false, reason: "invalid" };
    const records = read();
    if (!records) return { ok: false, reason: "unreadable" };
    const key = keyOf(order);
    const record = records.get(key);
    if (record) return { ok: false, reason: "recorded", record };

    const started: SwapPayRecord = { ...order, state: "started", at: now() };
    if (!write(new Map(records).set(key, started), "record a payment as started")) {
      return { ok: false, reason: "storage" };
    }
    const token = randomBytes(TOKEN_BYTES).toString("hex");
    tokens.set(key, token);
    return { ok: true, token };
  }

  function end(body: unknown): SwapPayEndAnswer {
    const order = readOrderName(body);
    const { token, outcome, txId } = (body ?? {}) as Record<string, unknown>;
    const isOutcome = outcome === "refused" || outcome === "unknown" || outcome === "sent";
    if (!order || !isOutcome || !token || typeof token !== "string") {
      return { ok: false, reason: "invalid" };
    }
    if (outcome === "sent" && !isTxId(txId)) return { ok: false, reason: "invalid" };
    const records = read();
    if (!records) return { ok: false, reason: "unreadable" };
    const key = keyOf(order);
    const record = records.get(key);
    if (record?.state !== "started" || tokens.get(key) !== token) {
      return { ok: false, reason: "not-started" };
    }

    const changed = new Map(records);
    if (outcome === "refused") changed.delete(key);
    else if (outcome === "unknown") changed.set(key, { ...record, state: outcome });
    else changed.set(key, { ...record, state: outcome, txId: txId as string });
    if (!write(changed, "record how a payment ended")) return { ok: false, reason: "storage" };
    tokens.delete(key);
    return { ok: true };
  }

  /** Null while the file can't be read, which isn't the same as having no records. */
  function list(): SwapPayRecord[] | null {
    const records = read();
    return records && [...records.values()];
  }

  /** If writing fails, neither the file nor `known` changes. */
  function write(changed: PayRecords, purpose: string): boolean {
    const oldest = now() - SWAP_PAY_RECORDS_KEEP_MS;
    const kept = new Map([...changed].filter(([, { at }]) => at >= oldest));
    try {
      writePayRecords(file, kept);
    } catch (error) {
      warn(`swap pay records: could not ${purpose} (${reasonOf(error)})`);
      return false;
    }
    known = kept;
    return true;
  }

  return { begin, end, list, file };
}
