// Mainnet addresses that coins are paid out to. A payment to a wrong one can't be called back, so
// each check verifies the checksum.
import { sha256 } from "@noble/hashes/sha2.js";
import { bech32, bech32m, createBase58check, hex } from "@scure/base";
import { decodeMoneroAddress, findPaymentId } from "./monero-address.js";

const base58check = createBase58check(sha256);

export type ZcashAddressKind = "unified" | "sapling" | "transparent";

/** The version bytes of a public key hash ("t1") and a script hash ("t3"). */
const ZEC_T_VERSIONS = ["1cb8", "1cbd"];

export function isValidMoneroAddress(address: unknown): boolean {
  return decodeMoneroAddress(trimmed(address)) !== null;
}

export function isMoneroIntegratedAddress(address: unknown): boolean {
  return moneroPaymentId(address) !== null;
}

/** The 16 hex digits in an integrated address. */
export function moneroPaymentId(address: unknown): string | null {
  const paymentId = findPaymentId(trimmed(address));
  return paymentId && hex.encode(paymentId);
}

export function isValidBitcoinAddress(address: unknown): boolean {
  const text = trimmed(address);
  if (/^bc1/i.test(text)) return isSegwitAddress(text);
  const payload = decodeBase58Check(text, /^[13].{25,34}$/);
  // The version bytes of a public key hash and a script hash.
  return payload?.length === 21 && (payload[0] === 0 || payload[0] === 5);
}

export function isValidTronAddress(address: unknown): boolean {
  const payload = decodeBase58Check(trimmed(address), /^T.{33}$/);
  return payload?.length === 21 && payload[0] === 0x41;
}

export function zcashAddressKind(address: unknown): ZcashAddressKind | null {
  const text = trimmed(address);
  if (/^u1[a-z0-9]{60,1000}$/.test(text)) {
    return bech32m.decodeUnsafe(text, false)?.prefix === "u" ? "unified" : null;
  }
  if (/^zs1[a-z0-9]{75}$/.test(text)) {
    return bech32.decodeUnsafe(text, false)?.prefix === "zs" ? "sapling" : null;
  }
  const payload = decodeBase58Check(text, /^t[13].{33}$/);
  const isTransparent =
    payload?.length === 22 && ZEC_T_VERSIONS.includes(hex.encode(payload.subarray(0, 2)));
  return isTransparent ? "transparent" : null;
}

export function isValidZcashAddress(address: unknown): boolean {
  return zcashAddressKind(address) !== null;
}

function trimmed(address: unknown): string {
  return typeof address === "string" ? address.trim() : "";
}

/** Segwit version 0 and Taproot; outputs to later versions can't be spent safely yet (BIP 350). */
function isSegwitAddress(address: string): boolean {
  const version0 = bech32.decodeUnsafe(address);
  const decoded = version0 ?? bech32m.decodeUnsafe(address);
  if (decoded?.prefix !== "bc") return false;
  const [version, ...words] = decoded.words;
  const length = bech32.fromWordsUnsafe(words)?.length ?? 0;
  return version0 ? version === 0 && [20, 32].includes(length) : version === 1 && length === 32;
}

/**
 * Decodes a Base58Check text. The shape is checked first, because decoding takes long for long texts.
 */
function decodeBase58Check(address: string, shape: RegExp): Uint8Array | null {
  try {
    return shape.test(address) ? base58check.decode(address) : null;
  } catch {
    return null;
  }
}
