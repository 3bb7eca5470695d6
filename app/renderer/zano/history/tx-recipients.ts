// Remembers whom payments went to. The wallet program never reports the payment id, and it forgets the rest after a
// rescan, or when it is killed before it has saved the wallet.
import { createKeptRecord } from "../../lib/page/kept-record.js";

export interface SentRecipient {
  /** The address as it was paid, or "". */
  address: string;
  /** Without the leading @, or "". */
  alias: string;
}

interface StoredRecipient extends SentRecipient {
  /** When the user was asked to confirm the payment, in epoch milliseconds. */
  ts: number;
}

const MAX_ENTRIES = 1000;

/** Keyed by transaction hash. */
const recipients = createKeptRecord<StoredRecipient>("zuderud_eviduv_tx_recipients");

/** Resolves once the record is on disk. */
export async function recordSentRecipient(
  txId: string,
  { address = "", alias = "" }: Partial<SentRecipient>,
  ts: number,
): Promise<void> {
  const name = alias.replace(/^@/, "");
  if (!txId || !(address || name)) return;
  await recipients.change((entries) => {
    entries.set(txId, { address, alias: name, ts });
    const newestFirst = [...entries].sort(([, one], [, other]) => other.ts - one.ts);
    for (const [oldest] of newestFirst.slice(MAX_ENTRIES)) entries.delete(oldest);
  });
}

export function getSentRecipient(txHash: string): SentRecipient | undefined {
  return recipients.read().get(txHash);
}

/**
 * Whether the user has confirmed a payment to the recipient after `time`. The alias only counts without an address.
 */
export function wasPaidSince({ address, alias }: SentRecipient, time: number): boolean {
  return [...recipients.read().values()].some(
    (paid) => paid.ts > time && (address ? paid.address === address : paid.alias === alias),
  );
}
