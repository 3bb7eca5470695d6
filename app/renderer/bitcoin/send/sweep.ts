// What a payment of everything would spend. That depends on the fee rate: coins that cost more to spend than they
// are worth stay in the wallet.
import { coalesced } from "../../lib/coalesced.js";
import { createListeners } from "../../lib/listeners.js";
import { isBalanceKnown } from "../account/balances.js";
import { toSatBig } from "../amounts.js";
import { currentSession, state } from "../state.js";

export interface Sweep {
  /** Includes the fee. */
  totalSat: bigint;
  feeSat: bigint;
  /** The payment's size in virtual bytes. */
  vsize: number;
}

/** `getRate` returns null while no rate is known. */
export function createSweepEstimate(getRate: () => number | null) {
  const listeners = createListeners("sweep");
  let estimate: (Sweep & { isCurrent: () => boolean }) | null = null;

  const refresh = coalesced(async () => {
    const feeRateSatPerVb = isBalanceKnown() && getRate();
    const isSameSession = currentSession();
    const { sendableSat } = state;
    const answer = feeRateSatPerVb
      ? await bitcoin.estimateSweep({ feeRateSatPerVb }).catch(() => null)
      : null;
    estimate = answer && {
      totalSat: toSatBig(answer.totalSat),
      feeSat: toSatBig(answer.feeSat),
      vsize: Number(answer.feeSat) / Number(feeRateSatPerVb),
      isCurrent: () => isSameSession() && state.sendableSat === sendableSat,
    };
    listeners.tell();
  });

  return {
    /** Null until the estimate for the open wallet's current balance is known. */
    get: (): Sweep | null => (estimate?.isCurrent() ? estimate : null),
    /** Call this when the balance or the rate has changed. Never throws. */
    refresh,
    onChange: listeners.add,
  };
}
