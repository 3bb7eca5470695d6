/** Compares addresses or hashes, whose letters can be in either case. A missing one equals nothing. */
export function isSameHex(one: string | undefined, other: unknown): boolean {
  return !!one && typeof other === "string" && one.toLowerCase() === other.toLowerCase();
}
