// The page's copy of what the wallet program does. Each change of it is pushed, so nobody has to ask.
import type { SimplewalletState } from "../../../bridge/records/zano.js";

let last: SimplewalletState | undefined;

export function noteProgramState(record: SimplewalletState): void {
  last = record;
}

/** Fails only before the first report. */
export async function readProgramState(): Promise<SimplewalletState> {
  return last ?? zano.simplewalletState();
}
