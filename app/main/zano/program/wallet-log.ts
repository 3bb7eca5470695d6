// The wallet program's own log, where the progress of a scan shows while the program answers no call.
import { closeSync, openSync, readSync, statSync, truncateSync } from "node:fs";
import path from "node:path";

const WALLET_LOG_READ_CAP = 65_536;
const MAX_LOG_BYTES = 5 * 1024 * 1024;

export function walletLogBeside(program: string): string {
  return path.join(path.dirname(program), "simplewallet.log");
}

/** The program never starts a new log by itself. */
export function limitWalletLog(file: string): void {
  try {
    if (sizeOf(file) > MAX_LOG_BYTES) truncateSync(file);
  } catch {
    // A log that can't be emptied is only large.
  }
}

/** Answers what was appended since the last call; what is there already is of earlier programs. */
export function createLogReader(file: string): () => string {
  let offset = sizeOf(file);
  return () => {
    try {
      const size = sizeOf(file);
      // A shorter file is a new one.
      if (size < offset) offset = 0;
      if (size === offset) return "";
      const start = Math.max(offset, size - WALLET_LOG_READ_CAP);
      offset = size;
      return readText(file, start, size);
    } catch {
      return "";
    }
  };
}

function sizeOf(file: string): number {
  return statSync(file, { throwIfNoEntry: false })?.size ?? 0;
}

function readText(file: string, start: number, end: number): string {
  const handle = openSync(file, "r");
  try {
    const buffer = Buffer.alloc(end - start);
    return buffer.toString("utf8", 0, readSync(handle, buffer, 0, buffer.length, start));
  } finally {
    closeSync(handle);
  }
}
