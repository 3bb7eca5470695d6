// Recognises mistyped addresses of CryptoNote networks, in the pages' forms and in the main process.
import { keccak_256 } from "@noble/hashes/sha3.js";
import { base58xmr } from "@scure/base";

const CHECKSUM_BYTES = 4;

/** The decoded bytes in front of the checksum, or null when the checksum is wrong. */
export function decodeChecked(address: string): Uint8Array | null {
  try {
    const bytes = base58xmr.decode(address);
    const body = bytes.subarray(0, -CHECKSUM_BYTES);
    const checksum = keccak_256(body);
    const isWhole = bytes.subarray(-CHECKSUM_BYTES).every((byte, at) => byte === checksum[at]);
    return isWhole ? body : null;
  } catch {
    return null;
  }
}
