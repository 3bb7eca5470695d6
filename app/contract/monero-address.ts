// Tells an address that Monero pays to from any other text, in the main process and on the pages.
import { decodeChecked } from "./cn-checksum.js";

const STANDARD = 18;
const SUBADDRESS = 42;
/** Holds a payment id of eight bytes. */
const INTEGRATED = 19;
/** Of the main network: the decoded bytes without the checksum are a tag, two keys and the payment id. */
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

/** Null where the address holds none. */
export function findPaymentId(address: string): Uint8Array | null {
  const body = decodeMoneroAddress(address);
  return body?.[0] === INTEGRATED ? body.subarray(LENGTHS.get(STANDARD)) : null;
}
