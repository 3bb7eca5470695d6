// The rule that no wallet is saved over another one. The wallet program notices neither that its file was deleted nor
// that another one has taken its place, and writes the file again when it ends. So it is killed before that.
import type { ChildProcess } from "node:child_process";
import { stat } from "node:fs/promises";
import { setTimeout as sleep } from "node:timers/promises";
import type { FileFault } from "../../../contract/records/wallet-program.js";
import { isAlive, sendSignal } from "../../wallet-program/child-process.js";
import { createFaultFilter, findFileFault, readMark } from "../../wallet-program/file-mark.js";
import { startFileGuard } from "./file-guard.js";
import { createLogReader } from "./wallet-log.js";

const LOOK_MS = 1_000;
/** A save takes three seconds, and replaces the file at the end. */
const LOOK_DURING_SAVE_MS = 250;
/** How long a program may still save for a call that was given up. */
const LATE_SAVE_MS = 10_000;

export type OwnFile = ReturnType<typeof createOwnFile>;

/**
 * Call it before the program opens the file: one that replaces it in between must not count as the program's own. The
 * program's `log` is only needed if calls will make it save.
 */
export function createOwnFile(walletFile: string, log = "") {
  /** The file that the program has opened or saved last; null while it can't be read. */
  let mark = readMark(walletFile);
  let saves = 0;
  let hasSaved = () => false;
  let lastingFault: FileFault | null = null;
  let child: ChildProcess | undefined;
  let guard: ReturnType<typeof startFileGuard> | undefined;

  function findFault(): FileFault | null {
    const found = readMark(walletFile);
    mark ??= found;
    return findFileFault(found, mark);
  }

  function kill(fault: FileFault): void {
    console.warn(`[sw] the wallet's file is ${fault}: its program ends without saving`);
    sendSignal(child!, "SIGKILL", "sw");
  }

  async function watch(): Promise<void> {
    const filter = createFaultFilter();
    while (isAlive(child)) {
      await sleep(saves > 0 ? LOOK_DURING_SAVE_MS : LOOK_MS, undefined, { ref: false });
      // A network drive that has lost its server would block the whole application in `findFault`.
      await stat(walletFile).catch(() => {});
      const found = findFault();
      // The reply to a save may take a moment longer than the save itself.
      const fault = found && saves > 0 && hasSaved() ? null : found;
      lastingFault = filter(fault);
      // While the file is only gone, the program may have the last copy of the wallet's keys.
      if (lastingFault === "replaced") return kill(lastingFault);
    }
  }

  /**
   * Kills the program if its file is gone or another one. Call it before the program is told to end. Returns whether it
   * was killed.
   */
  function killIfLost(): boolean {
    const fault = isAlive(child) ? findFault() : null;
    // The program renames the old file before it puts the new one in its place.
    if (!fault || (fault === "gone" && saves > 0)) return false;
    kill(fault);
    return true;
  }

  return {
    findFault,
    killIfLost,
    getLastingFault: () => lastingFault,

    /** Keeps the program from saving over another file from now on, even after the application has ended. */
    protectFrom(program: ChildProcess): void {
      child = program;
      if (!isAlive(child)) return;
      guard = startFileGuard(child, walletFile);
      guard.noteMark(mark);
      void watch();
    },

    /** Runs a call that makes the program save. */
    async duringSave<T>(call: () => Promise<T>): Promise<T> {
      if (saves === 0 && findFault()) {
        throw new Error("The wallet's file was deleted or replaced, so nothing was saved.");
      }
      saves += 1;
      hasSaved = watchForSave(log);
      try {
        const reply = await call();
        mark = readMark(walletFile);
        guard?.noteMark(mark);
        saves -= 1;
        return reply;
      } catch (error) {
        // The program may still save, although nobody waits for its reply.
        setTimeout(() => (saves -= 1), LATE_SAVE_MS).unref();
        throw error;
      }
    },
  };
}

/** Returns a function that tells whether a program has saved a wallet since. */
function watchForSave(log: string): () => boolean {
  const readLog = createLogReader(log);
  let text = "";
  return () => (text += readLog()).includes(" Wallet was successfully stored to ");
}
