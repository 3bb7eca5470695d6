// After a crash, the wallet program of the last session may still be using the wallet's files, and an unlock has to
// wait for its end.
import type { MoneroState } from "../../../contract/records/monero.js";
import { state } from "../state.js";

const WAIT_TEXT = "Waiting for the wallet program from last time to close…";

export function followLeftRun(showWait: (wait: string) => void, signal: AbortSignal): void {
  const show = ({ awaitsLeftRun }: MoneroState) => showWait(awaitsLeftRun ? WAIT_TEXT : "");
  show(state.program);
  signal.addEventListener("abort", monero.onState(show));
}
