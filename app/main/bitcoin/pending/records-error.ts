// Why the wallet's records still say that a payment is on its way.
import type { RecordsErrorCode } from "../model.js";

const RECORDS_ERRORS: Readonly<Record<RecordsErrorCode, string>> = {
  closed: "the wallet was locked or closed at that moment",
  blocked: "its records file could not be used when the wallet was unlocked",
  write:
    "its folder may not allow writing, its disk may be full, or another program was using its files",
};

export function recordsErrorText(code: RecordsErrorCode | null): string | null {
  return code && RECORDS_ERRORS[code];
}

/** Whatever other versions wrote there, such as the system's own words, stands for a failed write. */
export function recordsErrorOrNull(stored: unknown): RecordsErrorCode | null {
  if (typeof stored !== "string" || !stored) return null;
  return Object.hasOwn(RECORDS_ERRORS, stored) ? (stored as RecordsErrorCode) : "write";
}
