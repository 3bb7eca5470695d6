/** Amount of the estimate that the qUSD for a wanted payout are solved from. */
export const RECEIVE_PROBE_QUSD = 100;
/** A solved amount that misses by more than this share is solved once again. */
const RECEIVE_TOLERANCE = 0.002;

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
