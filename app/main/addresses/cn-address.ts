// Addresses of CryptoNote networks: a tag, two public keys and what the tag's kind adds to them.
import { base58xmr, hex } from "@scure/base";
import { decodeChecked } from "../../contract/cn-checksum.js";

const CHECKSUM_BYTES = 4;
const KEY_BYTES = 32;
const ZANO_PAYMENT_ID_MAX_BYTES = 128;

/**
 * Found by the tag in the decoded bytes, in hex: a varint, which has only one shortest form. The tag also
 * decides how the address text begins.
 */
const ZANO_ADDRESS_KINDS = [
  { tag: "c501", kind: "standard", keyBytes: 64, hasPaymentId: false },
  { tag: "f86c", kind: "integrated", keyBytes: 64, hasPaymentId: true },
  // Kinds with 65 bytes have one byte of flags after the keys.
  { tag: "f86d", kind: "integrated", keyBytes: 65, hasPaymentId: true },
  { tag: "c8b102", kind: "auditable", keyBytes: 65, hasPaymentId: false },
  { tag: "c99402", kind: "auditable-integrated", keyBytes: 65, hasPaymentId: true },
] as const;

export interface CnPublicKeys {
  publicSpendKey: string;
  publicViewKey: string;
}

export interface ZanoAddress extends CnPublicKeys {
  kind: (typeof ZANO_ADDRESS_KINDS)[number]["kind"];
  /** In hex, for the integrated kinds. */
  paymentId: string | null;
}

/**
 * The public keys in an address that one of our own wallet programs gave; its checksum isn't
 * tested.
 */
export function decodeCnAddress(address: string): CnPublicKeys {
  const bytes = decodeBase58(address.trim());
  const tagEnd = bytes.findIndex((byte) => byte < 0x80) + 1;
  if (tagEnd === 0 || bytes.length - tagEnd < 2 * KEY_BYTES + CHECKSUM_BYTES) {
    throw new Error("Address payload too short");
  }
  return publicKeysAt(bytes, tagEnd);
}

/**
 * Decodes a Zano address from outside; returns null for anything else, including an address with blanks
 * around it.
 */
export function decodeZanoAddress(address: string): ZanoAddress | null {
  const body = decodeChecked(address);
  if (!body) return null;
  const text = hex.encode(body);
  const found = ZANO_ADDRESS_KINDS.find(({ tag }) => text.startsWith(tag));
  if (!found) return null;
  const tagBytes = found.tag.length / 2;
  const paymentIdBytes = body.length - tagBytes - found.keyBytes;
  const isWhole = found.hasPaymentId
    ? paymentIdBytes >= 1 && paymentIdBytes <= ZANO_PAYMENT_ID_MAX_BYTES
    : paymentIdBytes === 0;
  if (!isWhole) return null;
  return {
    kind: found.kind,
    ...publicKeysAt(body, tagBytes),
    paymentId: found.hasPaymentId ? text.slice(-2 * paymentIdBytes) : null,
  };
}

function decodeBase58(text: string): Uint8Array {
  if (/[^1-9A-HJ-NP-Za-km-z]/.test(text)) throw new Error("Invalid base58 character");
  // A block of 11 characters holds 8 bytes, and no number of bytes makes a last block of these
  // lengths.
  if ([1, 4, 8].includes(text.length % 11)) throw new Error("Invalid base58 block length");
  try {
    return base58xmr.decode(text);
  } catch {
    throw new Error("Base58 block overflow");
  }
}

function publicKeysAt(bytes: Uint8Array, start: number): CnPublicKeys {
  const viewKeyStart = start + KEY_BYTES;
  return {
    publicSpendKey: hex.encode(bytes.subarray(start, viewKeyStart)),
    publicViewKey: hex.encode(bytes.subarray(viewKeyStart, viewKeyStart + KEY_BYTES)),
  };
}
