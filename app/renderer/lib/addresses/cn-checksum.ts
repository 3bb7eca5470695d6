// Tells a mistyped address of a CryptoNote network before anybody is asked to pay it.
import { keccak_256 } from "@noble/hashes/sha3.js";
import { base58xmr } from "@scure/base";

const CHECKSUM_BYTES = 4;

export function hasCnChecksum(address: string): boolean {
  try {
    const bytes = base58xmr.decode(address);
    const checksum = keccak_256(bytes.subarray(0, -CHECKSUM_BYTES));
    return bytes.subarray(-CHECKSUM_BYTES).every((byte, at) => byte === checksum[at]);
  } catch {
    return false;
  }
}
