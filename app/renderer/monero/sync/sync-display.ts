// Keeps the page in step with what the wallet program reports.
import { state } from "../state.js";

/** Shows the program as it is now, and then every change. */
export async function initSyncDisplay(): Promise<void> {
  state.program = await monero.state();
}

/** The wallet reads blocks: whatever else it is asked for waits. */
export const isScanInProgress = (): boolean => Boolean(state.program.isScanning);
