/**
 * Shortens an address, or a transaction's id, to its two ends. By default, they are long enough that finding
 * another address with the same ends takes too much work.
 */
export function shortenAddress(
  address: string,
  startChars = 8,
  endChars = startChars,
  gap = "…",
): string {
  if (address.length <= startChars + endChars) return address;
  return `${address.slice(0, startChars)}${gap}${address.slice(-endChars)}`;
}
