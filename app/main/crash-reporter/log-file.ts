import { appendFileSync, chmodSync, mkdirSync, renameSync, statSync } from "node:fs";
import path from "node:path";

const MAX_LOG_BYTES = 2 * 1024 * 1024;
const MAX_BACKUPS = 2;
const OWNER_ONLY = 0o600;

/** A file of lines that moves to `.1`, and what was there to `.2`, when it is full. */
export function openLogFile(file: string) {
  // The newest first.
  const files = [file, ...Array.from({ length: MAX_BACKUPS }, (_, i) => `${file}.${i + 1}`)];

  function rotateWhenFull(): void {
    const size = statSync(file, { throwIfNoEntry: false })?.size ?? 0;
    if (size < MAX_LOG_BYTES) return;
    for (let age = MAX_BACKUPS; age > 0; age--) {
      ignoreFailure(() => renameSync(files[age - 1]!, files[age]!));
    }
  }

  ignoreFailure(() => mkdirSync(path.dirname(file), { recursive: true }));
  for (const existing of files) ignoreFailure(() => chmodSync(existing, OWNER_ONLY));

  return {
    append(line: string): void {
      ignoreFailure(() => {
        rotateWhenFull();
        appendFileSync(file, `${line}\n`, { mode: OWNER_ONLY });
      });
    },
  };
}

function ignoreFailure(action: () => void): void {
  try {
    action();
  } catch {
    // The log records failures and must never cause one.
  }
}
