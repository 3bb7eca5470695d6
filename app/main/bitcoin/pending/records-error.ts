// The reasons why a payment that the wallet has stopped sending is still recorded as pending.
import type { RecordsErrorCode } from "../model.js";

const RECORDS_ERRORS: Readonly<Record<RecordsErrorCode, string>> = {
  closed: "the wallet was locked or closed at that moment",
  blocked: "its records file could not be used when the wallet was unlocked",
  replaced: "the wallet's file was not in its place",
  write:
    "its folder may not allow writing, its disk may be full, or another program was using its files",
};

export function recordsErrorText(code: RecordsErrorCode | null): string | null {
  return code && RECORDS_ERRORS[code];
}

/** Anything else that another version saved, such as a system message, counts as a failed write. */
export function recordsErrorOrNull(stored: unknown): RecordsErrorCode | null {
  if (typeof stored !== "string" || !stored) return null;
  return Object.hasOwn(RECORDS_ERRORS, stored) ? (stored as RecordsErrorCode) : "write";
}
