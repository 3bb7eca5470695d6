/** Amount of the estimate that the qUSD for a wanted payout are solved from. */
export const RECEIVE_PROBE_QUSD = 100;
/** A solved amount that misses by more than this share is solved once again. */
const RECEIVE_TOLERANCE = 0.002;

interface Solving<Estimate> {
  /** Of the first estimate. */
  probe: number;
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
  { probe, estimate, solve }: Solving<Estimate>,
): Promise<SolvedAmount<Estimate>> {
  const amountIn = solve(await estimate(probe), probe);
  const found = await estimate(amountIn);
  const miss = Math.abs(found.estimatedOutput - wanted) / wanted;
  if (miss <= RECEIVE_TOLERANCE) return { amountIn, estimate: found };
  const better = solve(found, amountIn);
  return { amountIn: better, estimate: await estimate(better) };
}
