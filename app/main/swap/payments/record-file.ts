// The file with a record of every swap order that a wallet was asked to pay. A file that may hold a record is
// never overwritten: without it, an order could be paid again.
import path from "node:path";
import type { SwapPayRecord } from "../../../contract/records/swap-payments.js";
import { readIfExists, writeFileAtomic } from "../../atomic-file.js";
import { setAside } from "../../damaged-files.js";
import { isTxId, keyOf, readOrderName } from "./order-name.js";

/** Keyed by order, oldest first. */
export type PayRecords = ReadonlyMap<string, SwapPayRecord>;

interface ReadOptions {
  warn: (line: string) => void;
  now: () => number;
}

const VERSION = 1;

/** Null if the file exists but can't be used. */
export function readPayRecords(file: string, { warn, now }: ReadOptions): PayRecords | null {
  const name = path.basename(file);
  const say = (what: string) => warn(`swap pay records: ${name} ${what}`);
  let text: string | null;
  try {
    text = readIfExists(file);
  } catch (error) {
    say(
      `could not be read (${reasonOf(error)}); it is left as it is, and no swap payment is started until it can be read`,
    );
    return null;
  }
  if (text === null) return new Map();
  const elements = parse(text);
  if (elements) return readElements(elements, now());

  try {
    const kept = path.basename(setAside(file, { now: now() }));
    say(`is not a list of records; kept as ${kept}, starting a new one`);
  } catch (error) {
    say(
      `is not a list of records and could not be moved aside (${reasonOf(error)}); no swap payment is started until it can be`,
    );
    return null;
  }
  return new Map();
}

/** Returns once the records would survive a power failure. If it throws, the file is unchanged. */
export function writePayRecords(file: string, records: PayRecords): void {
  const content = { version: VERSION, records: [...records.values()] };
  writeFileAtomic(file, JSON.stringify(content, null, 1), { ownerOnly: true });
}

/** The system's error code, if there is one. */
export function reasonOf(error: unknown): string {
  const { code, message } = error as NodeJS.ErrnoException;
  return code ?? message;
}

function parse(text: string): unknown[] | null {
  try {
    const { records } = JSON.parse(text) as { records?: unknown };
    return Array.isArray(records) ? records : null;
  } catch {
    return null;
  }
}

function readElements(elements: unknown[], now: number): PayRecords {
  const records = elements.map((element) => readRecord(element, now));
  return new Map(
    records.filter((record) => record !== null).map((record) => [keyOf(record), record]),
  );
}

/** Even a damaged record says that a wallet was asked to pay its order. */
function readRecord(element: unknown, now: number): SwapPayRecord | null {
  const order = readOrderName(element);
  if (!order) return null;
  const { state, txId, ...times } = element as Record<keyof SwapPayRecord, unknown>;
  const startedAt = Number(times.at);
  const at = startedAt > 0 && Number.isFinite(startedAt) ? startedAt : now;
  if (state === "sent" && isTxId(txId)) return { ...order, state, at, txId };
  return { ...order, state: state === "started" ? state : "unknown", at };
}
