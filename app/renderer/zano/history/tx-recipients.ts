// Remembers whom a payment went to. The wallet program forgets it with a rescan, or when it is killed before
// it has saved the wallet.
import { readItem, writeItem } from "../../lib/page/page-storage.js";

export interface SentRecipient {
  /** The standard address, or "". */
  address: string;
  /** Without its at sign, or "". */
  alias: string;
}

interface StoredRecipient extends SentRecipient {
  /** When it was written down, in epoch milliseconds. */
  ts: number;
}

const STORAGE_KEY = "zuderud_eviduv_tx_recipients";
const MAX_ENTRIES = 1000;

/** The history asks for every payment that it shows, so the stored text is parsed only when it changed. */
let lastRead = { text: "", recipients: new Map<string, StoredRecipient>() };

export function recordSentRecipient(
  txId: string,
  { address = "", alias = "" }: Partial<SentRecipient>,
): void {
  const name = alias.replace(/^@/, "");
  if (!txId || !(address || name)) return;
  const recipients = new Map(readAll()).set(txId, { address, alias: name, ts: Date.now() });
  const newestFirst = [...recipients].sort(([, one], [, other]) => other.ts - one.ts);
  writeItem(STORAGE_KEY, JSON.stringify(Object.fromEntries(newestFirst.slice(0, MAX_ENTRIES))));
}

export function getSentRecipient(txHash: string): SentRecipient | undefined {
  return readAll().get(txHash);
}

function readAll(): ReadonlyMap<string, StoredRecipient> {
  const text = readItem(STORAGE_KEY);
  if (text !== lastRead.text) lastRead = { text, recipients: parse(text) };
  return lastRead.recipients;
}

function parse(text: string): Map<string, StoredRecipient> {
  try {
    return new Map(Object.entries(JSON.parse(text) as Record<string, StoredRecipient>));
  } catch {
    return new Map();
  }
}
