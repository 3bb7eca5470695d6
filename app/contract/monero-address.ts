// Recognises the addresses that Monero can pay to, in the main process and on the pages.
import { decodeChecked } from "./cn-checksum.js";

const STANDARD = 18;
const SUBADDRESS = 42;
/** Holds a payment id of eight bytes. */
const INTEGRATED = 19;
/** The lengths of main-network addresses, decoded and without the checksum: a tag, two keys and the payment id. */
const LENGTHS = new Map([
  [STANDARD, 65],
  [SUBADDRESS, 65],
  [INTEGRATED, 73],
]);

/** The decoded bytes, or null for a mistyped address and for one of another network. */
export function decodeMoneroAddress(address: string): Uint8Array | null {
  const body = decodeChecked(address);
  return body?.length && LENGTHS.get(body[0]!) === body.length ? body : null;
}

/** Returns null when the address has none. */
export function findPaymentId(address: string): Uint8Array | null {
  const body = decodeMoneroAddress(address);
  return body?.[0] === INTEGRATED ? body.subarray(LENGTHS.get(STANDARD)) : null;
}
