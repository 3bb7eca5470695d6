const START_CHARS = 10;
const END_CHARS = 8;

/** Shows enough of both ends to tell the address from any other at a glance. */
export function shortenAddress(address: string): string {
  return address && `${address.slice(0, START_CHARS)}…${address.slice(-END_CHARS)}`;
}
