/** Returns -1, 0 or 1 when `a` is older than, equal to or newer than `b`; null when one isn't a plain version. */
export function compareVersions(a: string, b: string): number | null {
  const [left, right] = [a, b].map((version) => version.trim().split(".")) as [string[], string[]];
  if (![...left, ...right].every((part) => /^\d+$/.test(part))) return null;
  for (let i = 0; i < Math.max(left.length, right.length); i++) {
    const difference = Number(left[i] ?? 0) - Number(right[i] ?? 0);
    if (difference) return Math.sign(difference);
  }
  return 0;
}
