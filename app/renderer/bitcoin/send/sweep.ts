// What a payment of everything would spend. That depends on the fee rate: a coin that costs more than it is worth
// stays in the wallet.
import { coalesced } from "../../lib/coalesced.js";
import { createListeners } from "../../lib/listeners.js";
import { isBalanceKnown } from "../account/balances.js";
import { toSatBig } from "../amounts.js";
import { currentSession, state } from "../state.js";

export interface Sweep {
  /** Before the fee comes out of it. */
  totalSat: bigint;
  feeSat: bigint;
}

/** `getRate` returns null while there is none. */
export function createSweepEstimate(getRate: () => number | null) {
  const listeners = createListeners("sweep");
  let estimate: (Sweep & { isCurrent: () => boolean }) | null = null;

  const refresh = coalesced(async () => {
    const feeRateSatPerVb = isBalanceKnown() && getRate();
    const isSameSession = currentSession();
    const { confirmedSat } = state;
    const answer = feeRateSatPerVb
      ? await bitcoin.estimateSweep({ feeRateSatPerVb }).catch(() => null)
      : null;
    estimate = answer && {
      totalSat: toSatBig(answer.totalSat),
      feeSat: toSatBig(answer.feeSat),
      isCurrent: () => isSameSession() && state.confirmedSat === confirmedSat,
    };
    listeners.tell();
  });

  return {
    /** Null while it isn't known for the open wallet as it stands. */
    get: (): Sweep | null => (estimate?.isCurrent() ? estimate : null),
    /** For another balance or another rate. Never fails. */
    refresh,
    onChange: listeners.add,
  };
}
