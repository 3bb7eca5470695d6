import type { AskBridge, BridgeAnswer } from "./transport.js";

const ESTIMATE_TTL_MS = 30_000;
/** A page requests a new estimate for every amount that is typed. */
const ESTIMATE_CACHE_MAX = 64;
/** The amount of the first estimate when the qUSD for a wanted payout are worked out. */
export const RECEIVE_PROBE_QUSD = 100;
/** A solved amount that misses by more than this share is solved once more. */
const RECEIVE_TOLERANCE = 0.002;

export interface EstimateOptions {
  /** Bypasses the cache, for an amount that is about to be paid. */
  fresh?: boolean;
}

export type Estimates = ReturnType<typeof createEstimates>;

/** Requests and caches the bridge's estimates of what a swap would bring, for all kinds of pairs. */
export function createEstimates(ask: AskBridge, now: () => number = Date.now) {
  const held = new Map<string, { estimate: unknown; at: number }>();

  return {
    /** A key names the pair and the exact amount, and always goes with the same type of estimate. */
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
  /** The amount to send according to a first estimate. */
  firstGuess: number;
  estimate: (amountIn: number) => Promise<Estimate>;
  /** Works out the amount to send from an estimate for another amount. */
  solve: (estimate: Estimate, amountIn: number) => number;
}

export interface SolvedAmount<Estimate> {
  amountIn: number;
  /** The estimate for `amountIn`, which brings slightly more or less than was wanted. */
  estimate: Estimate;
}

/** Finds the amount to send for a wanted payout. */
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
