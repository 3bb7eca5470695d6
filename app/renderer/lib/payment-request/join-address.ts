import { sha256 } from "@noble/hashes/sha2.js";
import { bech32, bech32m, createBase58check } from "@scure/base";
import { decodeChecked } from "../../../contract/cn-checksum.js";
import { validateAddress } from "../../../contract/ethereum-address.js";

/** Blanks and everything else that has no visible form, such as soft hyphens and zero-width spaces. */
const UNSEEN = /[\s\p{C}]/gu;
/** Decoding takes long for long texts. */
const BASE58_CHECK_SHAPE = /^[1-9A-HJ-NP-Za-km-z]{26,35}$/;

const base58check = createBase58check(sha256);

/**
 * Removes the line breaks and other blanks that were copied with an address. Returns any other text unchanged.
 * Only a checksum shows that the parts belong together, so addresses in most formats without one keep their blanks.
 */
export function joinAddress(text: string): string {
  const joined = text.replace(UNSEEN, "");
  return joined !== text && hasValidChecksum(joined) ? joined : text;
}

function hasValidChecksum(text: string): boolean {
  return (
    Boolean(decodeChecked(text)?.length) ||
    isBase58Check(text) ||
    Boolean(bech32.decodeUnsafe(text, false) ?? bech32m.decodeUnsafe(text, false)) ||
    // An Ethereum address in a single case has no checksum, but its fixed length leaves no room for other text.
    validateAddress(text).ok
  );
}

function isBase58Check(text: string): boolean {
  try {
    return BASE58_CHECK_SHAPE.test(text) && base58check.decode(text).length > 0;
  } catch {
    return false;
  }
}
