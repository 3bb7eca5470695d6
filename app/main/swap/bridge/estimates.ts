import type { AskBridge, BridgeAnswer } from "./transport.js";

const ESTIMATE_TTL_MS = 30_000;
/** A page asks anew with every amount that is typed. */
const ESTIMATE_CACHE_MAX = 64;
/** Amount of the estimate that the qUSD for a wanted payout are solved from. */
export const RECEIVE_PROBE_QUSD = 100;
/** A solved amount that misses by more than this share is solved once again. */
const RECEIVE_TOLERANCE = 0.002;

export interface EstimateOptions {
  /** Asks the bridge even when it has just said; for what is about to be paid. */
  fresh?: boolean;
}

export type Estimates = ReturnType<typeof createEstimates>;

/** What the bridge says that a swap would bring, for all kinds of pairs. */
export function createEstimates(ask: AskBridge, now: () => number = Date.now) {
  const held = new Map<string, { estimate: unknown; at: number }>();

  return {
    /** A key names the leg with its exact amount, and always comes with the same kind of estimate. */
    async hold<Estimate>(
      key: string,
      { fresh = false }: EstimateOptions,
      load: () => Promise<Estimate>,
    ): Promise<Estimate> {
      const found = held.get(key);
      const age = found ? now() - found.at : Infinity;
      if (!fresh && found && age >= 0 && age < ESTIMATE_TTL_MS) return found.estimate as Estimate;
      const estimate = await load();
      if (held.size >= ESTIMATE_CACHE_MAX) held.clear();
      held.set(key, { estimate, at: now() });
      return estimate;
    },
    /** The amount is in units of what is sent. */
    request(
      body: { amount: number } & Record<string, unknown>,
      { timeoutMs = 15_000 } = {},
    ): Promise<BridgeAnswer> {
      return ask("/fee-estimate", { body, timeoutMs });
    },
  };
}

interface Solving<Estimate> {
  /** The amount by the estimate of a probe. */
  firstGuess: number;
  estimate: (amountIn: number) => Promise<Estimate>;
  /** The amount to send, by what an estimate for another amount says. */
  solve: (estimate: Estimate, amountIn: number) => number;
}

export interface SolvedAmount<Estimate> {
  amountIn: number;
  /** What it really brings: slightly more or less than was wanted. */
  estimate: Estimate;
}

/** What to send for a wanted payout. */
export async function solveAmount<Estimate extends { estimatedOutput: number }>(
  wanted: number,
  { firstGuess, estimate, solve }: Solving<Estimate>,
): Promise<SolvedAmount<Estimate>> {
  const found = await estimate(firstGuess);
  const miss = Math.abs(found.estimatedOutput - wanted) / wanted;
  if (miss <= RECEIVE_TOLERANCE) return { amountIn: firstGuess, estimate: found };
  const better = solve(found, firstGuess);
  return { amountIn: better, estimate: await estimate(better) };
}
