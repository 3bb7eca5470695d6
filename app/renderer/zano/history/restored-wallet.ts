// Explains a restored wallet that turns out to be empty.
import { initEmptyRestore } from "../../lib/seed/empty-restore.js";
import { isNodeSilent, isWalletUnread, readProgramState } from "../backend/program-state.js";
import { session, state } from "../state.js";
import { fetchRecentTxs } from "./recent-txs.js";

export function initRestoredWallet(): void {
  const check = initEmptyRestore({
    chain: "zano",
    session,
    showsIncome: () =>
      [...state.balancesById.values()].some(
        ({ totalAtomic, awaitingInAtomic }) => totalAtomic > 0n || awaitingInAtomic > 0n,
      ),
    hasReceived,
  });
  addEventListener("zuderud-eviduv:balances-updated", check);
}

async function hasReceived(): Promise<boolean | null> {
  const { status, isScanning, missesUpgrade, daemonAddress } = await readProgramState();
  const isReading = isScanning || isNodeSilent() || isWalletUnread();
  if (status !== "running" || isReading || missesUpgrade) return null;
  const node = await zano.daemonGetinfo({ daemonAddress });
  if (!node.ok || node.isSyncing) return null;
  const newest = await fetchRecentTxs({ offset: 0, count: 1, withMined: true });
  return Boolean(newest.total_transfers || newest.transfers?.length);
}
