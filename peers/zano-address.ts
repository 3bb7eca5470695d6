// Zano addresses: a tag, the public spend and view keys, a payment id where the address carries one,
// and a checksum.
import { keccak_256 } from "@noble/hashes/sha3.js";
import { base58xmr } from "@scure/base";

const STANDARD_TAG = Buffer.from([0xc5, 0x01]);
const INTEGRATED_TAG = Buffer.from([0xf8, 0x6c]);
const KEYS_BYTES = 64;
const CHECKSUM_BYTES = 4;

const checksum = (data: Uint8Array) => keccak_256(data).subarray(0, CHECKSUM_BYTES);

/** `keys` holds the public spend key and the public view key; `paymentId` is hex. */
export function formatAddress(keys: Uint8Array, paymentId = ""): string {
  const tag = paymentId ? INTEGRATED_TAG : STANDARD_TAG;
  const data = Buffer.concat([tag, keys, Buffer.from(paymentId, "hex")]);
  return base58xmr.encode(Buffer.concat([data, checksum(data)]));
}

/** The standard address in any address, with its payment id; undefined for anything else. */
export function splitAddress(text: string): { standard: string; paymentId: string } | undefined {
  try {
    const data = Buffer.from(base58xmr.decode(text));
    const keys = data.subarray(STANDARD_TAG.length, STANDARD_TAG.length + KEYS_BYTES);
    const paymentId = data.subarray(STANDARD_TAG.length + KEYS_BYTES, -CHECKSUM_BYTES);
    const address = { standard: formatAddress(keys), paymentId: paymentId.toString("hex") };
    return formatAddress(keys, address.paymentId) === text ? address : undefined;
  } catch {
    return undefined;
  }
}
