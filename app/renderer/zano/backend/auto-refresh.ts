// Keeps the balances and the history of an open wallet fresh.
import { readProgramState } from "./program-state.js";
import { createLogger } from "../../lib/logger.js";
import { AUTO_REFRESH_MS } from "../constants.js";
import { runSingleFlight } from "../../lib/ui/single-flight.js";
import { getSessionPassword, state } from "../state.js";
import { isUnlockInProgress } from "../unlock-state.js";
import { refreshHistoryAuto } from "../history/refresh.js";
import { refreshBalance } from "../wallet/balances/refresh.js";

const log = createLogger("wallet");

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

export function initAutoRefresh(): void {
  setInterval(() => void runSingleFlight("auto-refresh", refresh), AUTO_REFRESH_MS);
}
