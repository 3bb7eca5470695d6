import type { AskBridge, BridgeAnswer } from "./transport.js";

const ESTIMATE_TTL_MS = 30_000;
/** A page asks anew with every amount that is typed. */
const ESTIMATE_CACHE_MAX = 64;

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
