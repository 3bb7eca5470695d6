// Public servers add up what each connection costs them: beyond a first limit replies get slower and slower,
// at the second the connection is closed.
import { setTimeout as wait } from "node:timers/promises";

const SLOW_AT_COST = 1000;
const CUT_AT_COST = 10_000;
const REFUND_PER_SECOND = 1;
const SLOWEST_ANSWER_MS = 2500;
const COSTS: Record<string, number> = {
  "blockchain.transaction.get": 1,
  "blockchain.scripthash.listunspent": 1,
  "blockchain.scripthash.get_history": 0.4,
};
const OTHER_COST = 0.25;

/** Returns false once the connection must be closed. Otherwise waits for as long as the client has to. */
export function createThrottle() {
  let cost = 0;
  let countedAt = performance.now();
  return async (method: string): Promise<boolean> => {
    const now = performance.now();
    cost = Math.max(0, cost - ((now - countedAt) / 1000) * REFUND_PER_SECOND);
    countedAt = now;
    cost += COSTS[method] ?? OTHER_COST;
    if (cost >= CUT_AT_COST) return false;
    const share = (cost - SLOW_AT_COST) / (CUT_AT_COST - SLOW_AT_COST);
    if (share > 0) await wait(share * SLOWEST_ANSWER_MS);
    return true;
  };
}
