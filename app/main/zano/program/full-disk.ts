// On a full disk the wallet program crashes when it saves, and loses what it has read of the chain.
import { statfsSync, statSync } from "node:fs";
import path from "node:path";
import { describeFault } from "../../describe-fault.js";

/** What a first scan may add to a wallet's file. */
const GROWTH_BYTES = 5_000_000;

export const FULL_DISK_TEXT = describeFault(Object.assign(new Error(), { code: "ENOSPC" }));

/**
 * Whether the disk lacks room for another save of the file that the program works on, which is written before the last
 * one is deleted.
 */
export function isDiskFull(workingCopy: string): boolean {
  try {
    const { bavail, bsize } = statfsSync(path.dirname(workingCopy));
    const size = statSync(workingCopy, { throwIfNoEntry: false })?.size ?? 0;
    return bavail * bsize < size + GROWTH_BYTES;
  } catch {
    return false;
  }
}
