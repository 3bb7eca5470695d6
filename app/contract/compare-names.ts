const collator = new Intl.Collator(undefined, { numeric: true });

/**
 * The order of wallets, groups and contacts wherever they are listed by name: "Savings 2" comes before
 * "Savings 10". Case and accents only decide between names that are otherwise equal.
 */
export function compareNames(one: string, other: string): number {
  return collator.compare(one, other);
}
