// Remembers the transactions of payments whose answers have arrived, and of lost ones that were found. None of them can
// be another payment whose answer was lost, even if recipient and amount are the same.
import { createKeptRecord } from "../../lib/page/kept-record.js";

/** Longer than a payment with a lost answer is looked for. */
const KEPT_MS = 31 * 24 * 60 * 60_000;

/** When each answer arrived or each payment was found, in epoch milliseconds, keyed by the transaction's hash. */
const answered = createKeptRecord<number>("zuderud_eviduv_monero_answered_payments");

export const wasAnswered = (txId: string): boolean => answered.read().has(txId);

/** Resolves once the record is on disk. */
export function recordAnswered(txId: string): Promise<void> {
  return answered.change((entries) => {
    const now = Date.now();
    for (const [id, at] of entries) if (now - at > KEPT_MS) entries.delete(id);
    entries.set(txId, now);
  });
}
