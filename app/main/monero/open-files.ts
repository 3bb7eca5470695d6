// The rule that no wallet is saved over another one. The wallet program notices neither that its wallet's files were
// deleted nor that another wallet's have taken their place, and writes to them all the same. The keys file is enough to
// tell: the program never saves it again, so a backup of the wallet has the same one, and no other wallet has it.
import { setTimeout as sleep } from "node:timers/promises";
import type { FileFault } from "../../contract/records/wallet-program.js";
import { answeredError } from "../request-errors.js";
import { sendSignal } from "../wallet-program/child-process.js";
import { createFaultFilter, readMark } from "../wallet-program/file-mark.js";
import { getLiveProgram, type Program } from "./running-program.js";

/** The files may be away or incomplete for a moment while a backup is restored. */
const PATIENCE_MS = 500;
const PAUSE_MS = 50;

/** Call this before the program loads a wallet, and the returned function once the wallet is open. */
export function markOpenFiles(walletFile: string): (program: Program | null) => void {
  const file = `${walletFile}.keys`;
  // If the file is replaced while the program loads it, the earlier mark reveals that. A new wallet has none yet.
  const earlierMark = readMark(file);
  return (program) => {
    const mark = earlierMark || readMark(file);
    if (program && mark) program.openKeys = { file, mark };
  };
}

/** Returns a function for regular looks at the open wallet's files. It returns only faults that last. */
export function createFileWatch(program: Program): () => FileFault | null {
  const filter = createFaultFilter();
  return () => filter(findFault(program));
}

/** Call this right before anything is written to the open wallet's files. Throws if they aren't its own any more. */
export async function assertOwnFiles(program = getLiveProgram()): Promise<void> {
  const end = performance.now() + PATIENCE_MS;
  while (program && findFault(program)) {
    if (performance.now() > end) {
      throw answeredError("This wallet's files were deleted or replaced, so it can't be saved.");
    }
    await sleep(PAUSE_MS);
  }
}

/** Call this before the program is told to end, because it also saves then. */
export function killIfFilesLost(program: Program): void {
  if (findFault(program)) sendSignal(program.child, "SIGKILL", "monero");
}

/** On Windows, nothing can read, delete or replace the file while the program has the wallet open. */
function findFault({ openKeys }: Program): FileFault | null {
  const found = openKeys ? readMark(openKeys.file) : null;
  if (found === null || found === openKeys?.mark) return null;
  return found ? "replaced" : "gone";
}
