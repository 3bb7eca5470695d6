// Keeps the balances and the history of an open wallet fresh.
import { startAutoRefresh } from "../../lib/wallet-program/auto-refresh.js";
import { refreshHistoryAuto } from "../history/refresh.js";
import { getSessionPassword, state } from "../state.js";
import { isUnlockInProgress } from "../unlock-state.js";
import { refreshBalance } from "../wallet/balances/refresh.js";
import { isWalletUnread, readProgramState } from "./program-state.js";

export function initAutoRefresh(): void {
  startAutoRefresh(refreshWallet);
}

export async function refreshWallet(): Promise<void> {
  // When an unlock begins, the last wallet's program may still be running.
  if (state.uiBusy || !getSessionPassword() || isUnlockInProgress()) return;
  const backend = await readProgramState();
  // Each call would interrupt the first scan.
  if (backend.status !== "running" || isWalletUnread()) return;
  await refreshBalance();
  await refreshHistoryAuto();
}
