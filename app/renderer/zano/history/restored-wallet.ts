// Explains a restored wallet that turns out to be empty.
import { initEmptyRestore } from "../../lib/seed/empty-restore.js";
import { hasReadChain } from "../backend/has-read-chain.js";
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
  // The check runs again whenever the balances change.
  addEventListener("zuderud-eviduv:balances-updated", check);
}

/**
 * Answers null while `hasReadChain` says no, which keeps "not known yet" apart from false. One
 * transfer is enough to ask for: a total above 0 or a single listed entry gives true, even if
 * everything received has been spent since.
 */
async function hasReceived(): Promise<boolean | null> {
  if (!(await hasReadChain())) return null;
  const newest = await fetchRecentTxs({ offset: 0, count: 1, withMined: true });
  return Boolean(newest.total_transfers || newest.transfers?.length);
}
