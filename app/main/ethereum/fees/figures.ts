export function highest(figures: readonly bigint[]): bigint {
  return figures.reduce((one, other) => (one > other ? one : other));
}

export function lowest(figures: readonly bigint[]): bigint {
  return figures.reduce((one, other) => (one < other ? one : other));
}

/**
 * For an even count, this is the lower of the two in the middle, so the result is always one of the
 * given figures.
 */
export function median(figures: readonly bigint[]): bigint {
  const sorted = figures.toSorted((one, other) => (one < other ? -1 : one > other ? 1 : 0));
  const middle = sorted[(sorted.length - 1) >> 1];
  if (middle === undefined) throw new Error("nothing to take a median of");
  return middle;
}
