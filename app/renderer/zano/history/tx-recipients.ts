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

/** Beyond these, only the last payment to each recipient stays. */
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
    const known = new Set<string>();
    for (const [at, [id, paid]] of newestFirst.entries()) {
      const recipient = `${paid.address}@${paid.alias}`;
      if (at >= MAX_ENTRIES && known.has(recipient)) entries.delete(id);
      known.add(recipient);
    }
  });
}

export function getSentRecipient(txHash: string): SentRecipient | undefined {
  return recipients.read().get(txHash);
}

/** Whether any wallet on this computer has paid the address or the alias. Either may be "". */
export function wasPaid({ address, alias }: SentRecipient): boolean {
  return [...recipients.read().values()].some(
    (paid) => (address && paid.address === address) || (alias && paid.alias === alias),
  );
}
