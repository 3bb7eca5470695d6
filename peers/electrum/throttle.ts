// ElectrumX counts in points what its clients cost it. Beyond a first limit it works on fewer requests at a
// time and waits before each, at the second it closes the connection. The figures are those of its version 1.20.
import { setTimeout as wait } from "node:timers/promises";

const SLOW_AT = 1000;
const CUT_AT = 10_000;
const FORGIVEN_PER_SECOND = 1;
const MOST_AT_ONCE = 10;
const LONGEST_PAUSE_MS = 2500;
const BYTES_PER_POINT = 5000;
export const ERROR_POINTS = 100;
export const CONNECTION_POINTS = 5;
const OTHER_POINTS = 0.3;
const POINTS: Record<string, number> = {
  "blockchain.transaction.get": 1,
  "blockchain.scripthash.listunspent": 1,
  "blockchain.scripthash.get_history": 0.45,
};

export const pointsOf = (method: string) => POINTS[method] ?? OTHER_POINTS;

/** The points of one network address. They outlive its connections. */
export function createAccount() {
  let points = 0;
  let countedAt = performance.now();
  return {
    get points() {
      const now = performance.now();
      points = Math.max(0, points - ((now - countedAt) / 1000) * FORGIVEN_PER_SECOND);
      countedAt = now;
      return points;
    },
    /** Others behind the same address may have used some, too. */
    add(more: number) {
      points = this.points + more;
    },
    addBytes(bytes: number) {
      this.add(bytes / BYTES_PER_POINT);
    },
  };
}

type Account = ReturnType<typeof createAccount>;

/** Lets the requests of one connection through, as many at a time as the account allows. */
export function createThrottle(account: Account) {
  const waiting: (() => void)[] = [];
  let underWay = 0;
  const slowness = () => Math.max(0, (account.points - SLOW_AT) / (CUT_AT - SLOW_AT));
  const mostAtOnce = () => Math.ceil((1 - slowness()) * MOST_AT_ONCE);

  /** Returns false without working on the request if the address has used up the server's patience. */
  return async (work: () => void): Promise<boolean> => {
    while (underWay > 0 && underWay >= mostAtOnce())
      await new Promise<void>((resolve) => waiting.push(resolve));
    if (slowness() >= 1) return false;
    underWay++;
    try {
      if (slowness() > 0) await wait(slowness() * LONGEST_PAUSE_MS);
      work();
      return true;
    } finally {
      underWay--;
      for (const goOn of waiting.splice(0)) goOn();
    }
  };
}
