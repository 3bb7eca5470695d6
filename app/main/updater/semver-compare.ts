/** -1, 0 or 1 for two dotted versions. A missing part counts as 0; there are no pre-release tags. */
export function semverCompare(a: string, b: string): -1 | 0 | 1 {
  const [left, right] = [a, b].map((version) =>
    version.split(".").map((part) => Number.parseInt(part, 10) || 0),
  ) as [number[], number[]];
  for (let i = 0; i < Math.max(left.length, right.length); i++) {
    const difference = (left[i] ?? 0) - (right[i] ?? 0);
    if (difference !== 0) return difference > 0 ? 1 : -1;
  }
  return 0;
}
