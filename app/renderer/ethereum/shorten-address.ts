const START_CHARS = 10;
const END_CHARS = 8;

/** Enough of both ends to tell it from any other by eye. */
export function shortenAddress(address: string): string {
  return address && `${address.slice(0, START_CHARS)}…${address.slice(-END_CHARS)}`;
}
