// Keeps the balances and the history of an open wallet fresh.
import { createLogger } from "../../lib/logger.js";
import { runSingleFlight } from "../../lib/ui/single-flight.js";
import { AUTO_REFRESH_MS } from "../constants.js";
import { refreshHistoryAuto } from "../history/refresh.js";
import { getSessionPassword, state } from "../state.js";
import { isUnlockInProgress } from "../unlock-state.js";
import { refreshBalance } from "../wallet/balances/refresh.js";
import { readProgramState } from "./program-state.js";

const log = createLogger("wallet");

export function initAutoRefresh(): void {
  setInterval(() => void runSingleFlight("auto-refresh", refresh), AUTO_REFRESH_MS);
}

async function refresh(): Promise<void> {
  // While an unlock begins, the program of the last wallet may still run.
  if (state.uiBusy || !getSessionPassword() || isUnlockInProgress()) return;
  try {
    const backend = await readProgramState();
    if (backend.status !== "running") return;
    await refreshBalance();
    await refreshHistoryAuto();
  } catch (error) {
    log.warn("refresh failed:", (error as Error).message);
  }
}
