/** The newest value that two sources agree on, give or take `maxApart`: a single source can claim anything. */
export function newestAgreed(values: readonly number[], maxApart: number): number | undefined {
  const newestFirst = values.toSorted((one, other) => other - one);
  return newestFirst.find((value, at) => value - newestFirst[at + 1]! <= maxApart);
}
