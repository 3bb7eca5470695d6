// Encodes calls to contracts and decodes their results, as far as the wallet needs it: in 32-byte words. Results
// are untrusted, so the decoders return null or NaN instead of throwing.
import { checksumAddress } from "../../contract/ethereum-address.js";

export const WORD_BYTES = 32;

/** Throws if the address is invalid. */
export function addressWord(address: string): string {
  return checksumAddress(address).slice(2).toLowerCase().padStart(64, "0");
}

export function numberWord(value: bigint | number): string {
  const word = value.toString(16).padStart(64, "0");
  if (/^[0-9a-f]{64}$/.test(word)) return word;
  throw new RangeError("Not a number that a contract takes");
}

/** The bytes of an endpoint's answer; null when it isn't hexadecimal. */
export function readBytes(answer: unknown): Buffer | null {
  if (typeof answer !== "string" || !/^0x(?:[0-9a-fA-F]{2})*$/.test(answer)) return null;
  return Buffer.from(answer.slice(2), "hex");
}

/** The number in the first word; null when there is none. */
export function decodeUint(bytes: Buffer | null): bigint | null {
  return bytes && bytes.length >= WORD_BYTES
    ? BigInt(`0x${bytes.toString("hex", 0, WORD_BYTES)}`)
    : null;
}

/** Also reads the strings of old contracts, which return them in a single word; null when there is none. */
export function decodeString(bytes: Buffer | null): string | null {
  const text = bytes && readText(bytes);
  if (text || bytes?.length !== WORD_BYTES) return text || null;
  const end = bytes.indexOf(0);
  return bytes.toString("utf8", 0, end < 0 ? undefined : end) || null;
}

/** The data that the word at `at` points to, counted from `base`; null when not all of it is there. */
export function readDynamic(bytes: Buffer, at: number, base = 0): Buffer | null {
  const start = base + readPlace(bytes, at);
  const length = readPlace(bytes, start);
  const content = bytes.subarray(start + WORD_BYTES, start + WORD_BYTES + length);
  return content.length === length ? content : null;
}

/** An offset or a length; NaN when the word isn't there. */
export function readPlace(bytes: Buffer, at: number): number {
  const word = bytes.subarray(at, at + WORD_BYTES);
  return word.length === WORD_BYTES ? Number(`0x${word.toString("hex")}`) : NaN;
}

function readText(bytes: Buffer): string | null {
  const content = readDynamic(bytes, 0);
  try {
    return content && new TextDecoder("utf-8", { fatal: true }).decode(content);
  } catch {
    return null;
  }
}
