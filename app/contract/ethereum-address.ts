// Recognises mistyped addresses of Ethereum and the networks like it, in the pages' forms and in the main process.
import { keccak_256 } from "@noble/hashes/sha3.js";
import { hex, utf8 } from "@scure/base";
import type { AddressVerdict } from "./records/ethereum.js";

const ZERO_ADDRESS = `0x${"0".repeat(40)}`;

/** Checks a recipient's address as the user typed it. */
export function validateAddress(value: unknown): AddressVerdict {
  const text = typeof value === "string" ? value.trim() : "";
  if (!text) return { ok: false, reason: "Address is empty" };
  if (/\.eth$/i.test(text)) return { ok: false, reason: "ENS name, not an address", ens: true };
  if (!/^0x[0-9a-fA-F]{40}$/.test(text)) {
    const reason = "Not a valid Ethereum address (expected 0x + 40 hex characters)";
    return { ok: false, reason };
  }
  const address = addChecksum(text);
  const hadChecksum = /[a-f]/.test(text) && /[A-F]/.test(text);
  if (hadChecksum && address !== text) {
    const reason =
      "The address fails its EIP-55 checksum — at least one character is wrong. " +
      "Re-copy the address from the source.";
    return { ok: false, reason };
  }
  if (address === ZERO_ADDRESS) {
    return { ok: false, reason: "This is the zero address — funds sent to it are burned" };
  }
  return { ok: true, address, hadChecksum };
}

/** Throws with the reason from `validateAddress`. */
export function checksumAddress(value: unknown): string {
  const verdict = validateAddress(value);
  if (verdict.ok) return verdict.address;
  throw new Error(verdict.reason);
}

/** The case of the letters is the address's checksum (EIP-55). */
function addChecksum(address: string): string {
  const digits = address.slice(2).toLowerCase();
  const hash = hex.encode(keccak_256(utf8.decode(digits)));
  const spell = (digit: string, at: number) => (hash[at]! >= "8" ? digit.toUpperCase() : digit);
  return `0x${Array.from(digits, spell).join("")}`;
}
