/** Returns the value as a number, or null if it is empty or not a number. */
export function toFiniteNumber(value: unknown): number | null {
  if (value === null || value === undefined || value === "") return null;
  const number = Number(value);
  return Number.isFinite(number) ? number : null;
}

/**
 * Counts a Zano transfer's confirmations. `topHeight` is the height of the top block, whose
 * transfers have one confirmation. A transfer at height 0 isn't in a block yet.
 */
export function getConfirmations(
  transfer: { height?: unknown; confirmations?: unknown },
  topHeight: unknown,
): number {
  const height = toFiniteNumber(transfer.height) ?? 0;
  const top = toFiniteNumber(topHeight) ?? 0;
  const counted = height > 0 && top > 0 ? top - height + 1 : 0;
  return Math.max(toFiniteNumber(transfer.confirmations) ?? 0, counted, 0);
}
