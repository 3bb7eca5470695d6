// Reads records back from disk, whatever version wrote them. A record whose bytes don't belong to its
// transaction is dropped, since sending them would not repeat the same payment.
import { toSats } from "../amounts.js";
import type { ParsedTx, PendingRecord } from "../model.js";
import { parseRawTx } from "../tx/parse.js";
import { sanitizeAnswer } from "./answers.js";
import { isTxid, sanitizeParents } from "./parents.js";
import { recordsErrorOrNull } from "./records-error.js";

export function sanitizeRecords(list: unknown): PendingRecord[] {
  if (!Array.isArray(list)) return [];
  const records = new Map<string, PendingRecord>();
  for (const entry of list as unknown[]) {
    const record = sanitizeRecord((entry ?? {}) as Record<string, unknown>);
    if (record && !records.has(record.txid)) records.set(record.txid, record);
  }
  return [...records.values()];
}

function sanitizeRecord(stored: Record<string, unknown>): PendingRecord | null {
  const hex = textOf(stored.hex);
  const parsed = parseOrNull(hex);
  const payee = parsed?.outputs[0];
  if (!payee || parsed.txid !== textOf(stored.txid).toLowerCase()) return null;
  return {
    txid: parsed.txid,
    hex,
    inputs: parsed.inputs,
    parents: sanitizeParents(stored.parents, parsed.inputs),
    payScript: Buffer.from(payee.script).toString("hex"),
    createdAt: timeOrNull(stored.createdAt) ?? 0,
    toAddress: textOf(stored.toAddress),
    amountSat: satString(stored.amountSat),
    feeSat: satString(stored.feeSat),
    changeSat: satString(stored.changeSat),
    acceptedAt: timeOrNull(stored.acceptedAt),
    wasTaken: stored.wasTaken === true || timeOrNull(stored.acceptedAt) !== null,
    isDropped: stored.isDropped === true,
    // Earlier versions saved `wasInBlock`. It may mean a block of a coin that split off from Bitcoin, and sending that
    // payment again on Bitcoin would cost real money.
    wasConfirmed: stored.wasConfirmed === true,
    droppedAt: timeOrNull(stored.droppedAt),
    lastAnswer: sanitizeAnswer(stored.lastAnswer),
    stoppedAt: markOrNull(stored.stoppedAt),
    stoppedWhy:
      stored.stoppedWhy === "age" || stored.stoppedWhy === "clock" ? stored.stoppedWhy : null,
    recordsError: recordsErrorOrNull(stored.recordsError),
    givenUpAt: markOrNull(stored.givenUpAt),
    hidden: stored.hidden === true,
    refusedAt: markOrNull(stored.refusedAt),
    failedAt: timeOrNull(stored.failedAt),
    conflictTxid: isTxid(stored.conflictTxid) ? stored.conflictTxid : null,
    replacedTxid: isTxid(stored.replacedTxid) ? stored.replacedTxid : null,
    paidInsteadSat: positiveSatsOrNull(stored.paidInsteadSat),
  };
}

function parseOrNull(hex: string): ParsedTx | null {
  try {
    return parseRawTx(hex);
  } catch {
    return null;
  }
}

function textOf(value: unknown): string {
  return typeof value === "string" ? value : "";
}

function timeOrNull(value: unknown): number | null {
  return typeof value === "number" && Number.isFinite(value) && value > 0 ? value : null;
}

/**
 * A mark stops the wallet from sending a payment for good. An unreadable mark still counts, with an unknown
 * time: otherwise the wallet would resend what it was told not to send.
 */
function markOrNull(value: unknown): number | null {
  if (value === undefined || value === null || value === false) return null;
  return timeOrNull(value) ?? 1;
}

function satString(value: unknown): string {
  try {
    return String(toSats(value));
  } catch {
    return "0";
  }
}

function positiveSatsOrNull(value: unknown): string | null {
  const sats = satString(value);
  return sats === "0" ? null : sats;
}
