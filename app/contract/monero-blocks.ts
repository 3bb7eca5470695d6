/** Since this block, there has been a new one every two minutes. */
export const KNOWN_BLOCK = { height: 1_009_827, minedAt: Date.UTC(2016, 2, 23) };
const BLOCK_MS = 120_000;
/** A month's worth, for clocks that are wrong and blocks that came early or late. */
export const SPARE_BLOCKS = 21_600;

/** The chain's height at a time after the known block, in epoch milliseconds. */
export function estimateHeight(time: number): number {
  return KNOWN_BLOCK.height + Math.round((time - KNOWN_BLOCK.minedAt) / BLOCK_MS);
}
